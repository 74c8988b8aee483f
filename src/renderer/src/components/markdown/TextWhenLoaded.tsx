import { lazy, Suspense } from 'react'

const Markdown = lazy(async () => ({ default: (await import('./MarkdownContent.tsx')).MarkdownContent }))
const TextOfFolder = lazy(async () => ({
  default: (await import('../preview/TextOfFolder.tsx')).TextOfFolder,
}))

interface TextWhenLoadedProps {
  text: string
  /** Where the files lie that it links to. */
  folder?: string | undefined
  /** One of them was opened. */
  onOpen?: () => void
}

/** For what stands over any page: most of it does without Markdown, and the first screen too. */
export function TextWhenLoaded({ text, folder, onOpen }: TextWhenLoadedProps) {
  return (
    <Suspense fallback={text}>
      {folder ? <TextOfFolder text={text} folder={folder} onOpen={onOpen} /> : <Markdown text={text} />}
    </Suspense>
  )
}
