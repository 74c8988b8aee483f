/*
 * Draws the button that starts a download, and while one is running shows a spinner and takes no
 * clicks.
 */
import { Download, LoaderCircle } from 'lucide-react'

interface DownloadButtonProps {
  /** Without a label, the button shows only an icon. */
  label?: string
  isRunning: boolean
  onClick: () => void
}

export function DownloadButton({ label, isRunning, onClick }: DownloadButtonProps) {
  // An icon alone has no name for screen readers, so the attributes supply one; with a label, the
  // visible text does.
  const name = label
    ? {}
    : { title: 'Download skill', 'aria-label': 'Download skill', 'data-icon-only': true }
  return (
    <button
      type="button"
      className="ui-button needs-scripts"
      data-variant={label ? 'primary' : 'ghost'}
      {...name}
      disabled={isRunning}
      onClick={onClick}
    >
      {isRunning ? <LoaderCircle aria-hidden className="ui-spinner" /> : <Download aria-hidden />}
      {label}
    </button>
  )
}
