import { findParent } from 'fumadocs-core/page-tree'
import { type InferPageType, loader } from 'fumadocs-core/source'
import { docs } from '#pages/server'

export const source = loader({ baseUrl: '/docs', source: docs.toFumadocsSource() })

export type DocPage = InferPageType<typeof source>

/** The page as Markdown, for language models. */
export async function getLLMText(page: DocPage): Promise<string> {
  return `# ${page.data.title}\n\n${await page.data.getText('processed')}`
}

/** The picture that stands beside a link to the page. */
export function getPageImage({ slugs }: DocPage) {
  const segments = [...slugs, 'image.png']
  return { segments, url: `/og/docs/${segments.join('/')}` }
}

export const markdownAddress = (page: DocPage) => `${page.url}.mdx`

/** The name of the section in which the page stands; many begin with a page of the same title. */
export function sectionOf({ url }: DocPage): string | undefined {
  const parent = findParent(source.getPageTree(), url)
  return parent && 'type' in parent && parent.type === 'folder' ? String(parent.name) : undefined
}
