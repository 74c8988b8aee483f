'use client'
import { Check, Copy } from 'lucide-react'
import { useCopy } from '../use-copy.ts'

export function CopyButton({ text, title }: { text: string; title: string }) {
  // The text is already a string, so the hook writes it to the clipboard without waiting for a
  // promise. The outcome goes back to undefined after two seconds, which brings back the copy icon
  // and `title` as the label.
  const { copy, outcome } = useCopy(() => text)
  const isCopied = outcome === 'copied'
  return (
    <button
      type="button"
      className="ui-button needs-scripts"
      data-variant="ghost"
      data-size="sm"
      data-icon-only={outcome !== 'failed' || undefined}
      title={title}
      aria-label={isCopied ? 'Copied' : title}
      onClick={copy}
    >
      {isCopied ? <Check aria-hidden /> : <Copy aria-hidden />}
      {outcome === 'failed' && 'Copy failed'}
    </button>
  )
}
