import { lazy, Suspense } from 'react'

const Markdown = lazy(async () => ({ default: (await import('./MarkdownContent.tsx')).MarkdownContent }))
const TextOfFolder = lazy(async () => ({
  default: (await import('../preview/TextOfFolder.tsx')).TextOfFolder,
}))

interface TextWhenLoadedProps {
  text: string
  /** The folder of the files to which the text links. */
  folder?: string | undefined
  /** Called when one of these files was opened. */
  onOpen?: () => void
}

/**
 * Shows Markdown in dialogs and notices. The code that draws it is loaded with the first such text, since the first screen
 * and most dialogs do without.
 */
export function TextWhenLoaded({ text, folder, onOpen }: TextWhenLoadedProps) {
  return (
    <Suspense fallback={text}>
      {folder ? <TextOfFolder text={text} folder={folder} onOpen={onOpen} /> : <Markdown text={text} />}
    </Suspense>
  )
}
