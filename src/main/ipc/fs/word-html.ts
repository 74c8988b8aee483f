/**
 * A Word document as HTML. The converter knows tables, notes, links and pictures, but not what Word works out by itself,
 * such as the numbers of clauses. So that is first written into the document as if it had been typed.
 */
import mammoth from 'mammoth'
import type { createOffice } from '../../../../resources/skills-shared/office-file.mjs'
import { createParagraphs } from '../../../../resources/skills-shared/word-paragraphs.mjs'
import { like, makePlain, textLike } from '../../../../resources/skills-shared/word-plain.mjs'
import { find, findDeep, isNamed, textOf } from '../../../../resources/skills-shared/xml.mjs'

type Office = ReturnType<typeof createOffice>
type Element = ReturnType<typeof like>
interface Picture {
  contentType: string
  readAsBase64String(): Promise<string>
}
interface Relation {
  id: string
  type: string
  target: string
  isOutside: boolean
}

/** Which HTML comes of the styles that `typeOut` gives to paragraphs and numbers. */
const STYLES = [
  ...[1, 2, 3, 4, 5, 6].map((level) => `p.shown-heading-${level} => h${level}:fresh`),
  ...Array.from(
    { length: 9 },
    (_, depth) => `p.shown-entry-${depth} => ${'ul > li > '.repeat(depth)}ul > li:fresh`,
  ),
  'p.shown-text => p:fresh',
  'p.shown-quote => blockquote > p:fresh',
  "p.shown-code => pre:separator('\\n')",
  'r.shown-number => bdi',
  'p.shown-header => header > p:fresh',
  'p.shown-footer => footer > p:fresh',
  'comment-reference => sup',
]

export async function writeHtml(office: Office): Promise<string> {
  const { value } = await mammoth.convertToHtml(
    { buffer: typeOut(office) },
    {
      styleMap: STYLES,
      includeEmbeddedStyleMap: false,
      convertImage: mammoth.images.imgElement(
        // A picture without `src` shows its description.
        async (picture) => (await readPicture(picture)) as { src: string },
      ),
    },
  )
  return value.replace(/(<dt id="comment-\d+">)Comment /g, '$1')
}

async function readPicture({ contentType, readAsBase64String }: Picture): Promise<{ src?: string }> {
  if (!SHOWN.test(contentType)) return {}
  try {
    return { src: `data:${contentType};base64,${await readAsBase64String()}` }
  } catch {
    // The picture lies outside of the document, or is missing in it.
    return {}
  }
}

/** The pictures that browsers know. */
const SHOWN = /^image\/(png|jpe?g|gif|bmp|webp|svg\+xml)$/

export const writeText = async (office: Office): Promise<string> =>
  (await mammoth.extractRawText({ buffer: typeOut(office) })).value

/** The document with all that Word shows typed into its text, also headers and footers. */
function typeOut(office: Office): Buffer {
  const related = office.relations(office.main).filter(({ target }: Relation) => office.has(target))
  const describe = createParagraphs(office)
  const open = (part: string): Element => {
    makePlain(office, part)
    strikeDeleted(office.tree(part))
    for (const [paragraph, kind] of describe(office.tree(part))) {
      setStyle(paragraph, styleOf(kind))
      if (kind.label && kind.label !== '•') typeNumber(paragraph, `${kind.label} `)
    }
    return office.tree(part)
  }
  const body = find(open(office.main), 'body')
  const edges: Record<string, Element[]> = { header: [], footer: [] }
  /** The texts of headers and footers so far: the first page often has the same as the others. */
  const known = new Set<string>()
  for (const { type, target } of related) {
    if (['footnotes', 'endnotes', 'comments'].includes(type)) open(target)
    if (type !== 'header' && type !== 'footer') continue
    const edge = open(target)
    const pictures = [...findDeep(edge, 'blip'), ...findDeep(edge, 'imagedata')]
    const text = textOf(edge)
    // Most headers and footers say no more than the number of the page.
    if (known.has(text) || !(pictures.length || /\p{L}/u.test(text))) continue
    known.add(text)
    for (const picture of pictures) movePicture(office, picture, target)
    for (const paragraph of findDeep(edge, 'p')) setStyle(paragraph, type)
    // A header may use namespaces that the document's own text does not declare.
    const root = office.tree(office.main)
    root.attributes = { ...edge.attributes, ...root.attributes }
    edges[type]?.push(...edge.children)
  }
  body.children = [...(edges.header ?? []), ...body.children, ...(edges.footer ?? [])]
  return office.toBytes()
}

/** Shows deleted text struck out: as long as nobody has accepted a deletion, it is a proposal. */
function strikeDeleted(root: Element) {
  for (const deleted of findDeep(root, 'del')) {
    deleted.name = like(deleted, 'ins', []).name
    for (const run of findDeep(deleted, 'r')) {
      const settings = find(run, 'rPr')?.children ?? []
      const texts = run.children.filter((child: Element) => !isNamed(child, 'rPr'))
      for (const text of texts) if (isNamed(text, 'delText')) text.name = like(text, 't', []).name
      run.children = [like(run, 'rPr', [...settings, like(run, 'strike', [])]), ...texts]
    }
  }
}

interface Kind {
  style: string
  heading: number | undefined
  label: string | undefined
  depth: number
}

function styleOf({ style, heading, label, depth }: Kind): string {
  if (heading) return `heading-${heading}`
  if (style === 'source code') return 'code'
  if (style.endsWith('quote')) return 'quote'
  return label ? `entry-${Math.min(depth, 8)}` : 'text'
}

function setStyle(paragraph: Element, name: string) {
  const settings = like(paragraph, 'pPr', [])
  const style = like(paragraph, 'pStyle', [], { [like(paragraph, 'val', []).name]: `shown-${name}` })
  const others = find(paragraph, 'pPr')?.children ?? []
  settings.children = [
    style,
    ...others.filter((each: Element) => !isNamed(each, 'pStyle') && !isNamed(each, 'numPr')),
  ]
  paragraph.children = [settings, ...paragraph.children.filter((each: Element) => !isNamed(each, 'pPr'))]
}

function typeNumber(paragraph: Element, label: string) {
  const style = like(paragraph, 'rStyle', [], { [like(paragraph, 'val', []).name]: 'shown-number' })
  const run = like(paragraph, 'r', [like(paragraph, 'rPr', [style]), textLike(paragraph, label)])
  // The number comes behind the paragraph's settings, which have to stay its first child.
  paragraph.children.splice(1, 0, run)
}

/** Each part knows pictures by relations of its own, so a picture that moves into the text gets a new one there. */
function movePicture(office: Office, picture: Element, part: string) {
  const attributes: Record<string, string> = picture.attributes
  for (const [name, id] of Object.entries(attributes)) {
    const relation = office.relations(part).find((each: Relation) => each.id === id)
    if (!relation || !/:(embed|link|id)$/.test(name)) continue
    attributes[name] = office.relate(office.main, 'image', relation.target, relation.isOutside)
  }
}
