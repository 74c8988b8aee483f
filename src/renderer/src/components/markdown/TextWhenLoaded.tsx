import { lazy, Suspense } from 'react'

const Markdown = lazy(async () => ({ default: (await import('./MarkdownContent.tsx')).MarkdownContent }))

/** For what stands over any page: most of it does without Markdown, and the first screen too. */
export function TextWhenLoaded({ text }: { text: string }) {
  return (
    <Suspense fallback={text}>
      <Markdown text={text} />
    </Suspense>
  )
}
