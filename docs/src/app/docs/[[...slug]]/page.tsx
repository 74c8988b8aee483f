import { notFound } from 'next/navigation'
import { source } from '#site/lib/source'

export const generateStaticParams = () => source.generateParams()

export default async function Page({ params }: { params: Promise<{ slug?: string[] }> }) {
  const page = source.getPage((await params).slug)
  if (!page) notFound()
  const Body = page.data.body
  return (
    <article className="doc">
      <h1>{page.data.title}</h1>
      <Body />
    </article>
  )
}
