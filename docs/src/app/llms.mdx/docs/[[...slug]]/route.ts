import { notFound } from 'next/navigation'
import { getLLMText, source } from '#site/lib/source.ts'

export const dynamic = 'force-static'
export const dynamicParams = false
export const generateStaticParams = () => source.generateParams()

/** One page as Markdown, also at its own address with ".mdx" behind it. */
export async function GET(_request: Request, { params }: { params: Promise<{ slug?: string[] }> }) {
  const page = source.getPage((await params).slug)
  if (!page) notFound()
  return new Response(await getLLMText(page), { headers: { 'Content-Type': 'text/markdown; charset=utf-8' } })
}
