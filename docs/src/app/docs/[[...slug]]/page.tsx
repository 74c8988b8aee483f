/*
 * Draws a page of the documentation and the metadata for its head. Both functions look the page up
 * by the slug in the address, and the possible slugs are listed from the same source while the
 * site is built.
 */
import type { Metadata } from 'next'
import { notFound } from 'next/navigation'
import { Contents } from '#site/components/doc/Contents.tsx'
import { mdxComponents } from '#site/components/doc/mdx-components.tsx'
import { Neighbours } from '#site/components/doc/Neighbours.tsx'
import { PageActions } from '#site/components/doc/PageActions.tsx'
import { previewLink } from '#site/lib/link-preview.ts'
import { getPageImage, sectionOf, source } from '#site/lib/source.ts'

interface PageProps {
  params: Promise<{ slug?: string[] }>
}

/**
 * A slug that is not in the list below gets a 404 instead of being drawn on request.
 */
export const dynamicParams = false
export const generateStaticParams = () => source.generateParams()

export async function generateMetadata({ params }: PageProps): Promise<Metadata> {
  const page = source.getPage((await params).slug)
  if (!page) return {}
  const { description } = page.data
  // The filter drops a missing section, so that no separator is left over: "Install" in the
  // section "Start" gives "Install · Start", without a section just "Install".
  const title = [page.data.title, sectionOf(page)].filter(Boolean).join(' · ')
  return { title, description, openGraph: previewLink(title, description, getPageImage(page).url) }
}

export default async function Page({ params }: PageProps) {
  const page = source.getPage((await params).slug)
  if (!page) notFound()
  // `toc` is drawn twice, folded inside the article and open beside it. `full` becomes `undefined`
  // when it is not set, because React would write a `false` into the data attribute as text.
  const { title, english, description, body: Body, toc, full } = page.data
  return (
    <main id="page" tabIndex={-1} className="docs-page" data-full={full || undefined}>
      <article className="doc">
        <h1>
          {title} {english !== title && <span lang="en">/ {english}</span>}
        </h1>
        <p className="lead">{description}</p>
        <PageActions page={page} />
        <Contents toc={toc} isFolded />
        <Body components={mdxComponents} />
        <Neighbours page={page} />
      </article>
      <Contents toc={toc} />
    </main>
  )
}
