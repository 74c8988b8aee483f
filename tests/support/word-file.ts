/** Word documents, part by part as Word writes them. A text may also be the XML of its runs. */
import { writeFile } from 'node:fs/promises'
import JSZip from 'jszip'

/**
 * Builds small Word documents out of strings. The exported builders each return a piece of
 * WordprocessingML, and pieces nest: cells go into a table, and finished blocks go in order to
 * writeWordFile, which adds the fixed parts and zips everything. Styles and lists are tied
 * together by bare ids, so the number a paragraph carries must match one defined in the styles or
 * numbering part.
 */
const SPACE = [
  'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"',
  'xmlns:m="http://schemas.openxmlformats.org/officeDocument/2006/math"',
  'xmlns:mc="http://schemas.openxmlformats.org/markup-compatibility/2006"',
].join(' ')

/**
 * The ampersand goes first, or the one in a fresh "&lt;" would be escaped again: "a<b" would end
 * as "a&amp;lt;b". Quotes stay as they are, so this suits element text but not attributes.
 */
const escapeXml = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;')
/**
 * Only a text that begins with "<w:" counts as ready XML; one that begins with "<m:" is escaped
 * like plain words. Without xml:space, spaces at the ends of a text could be lost.
 */
const runs = (text: string) =>
  text.startsWith('<w:') ? text : `<w:r><w:t xml:space="preserve">${escapeXml(text)}</w:t></w:r>`

/**
 * An empty text gives a paragraph without runs. The properties are inserted unescaped.
 */
export const paragraph = (text: string, properties = '') =>
  `<w:p><w:pPr>${properties}</w:pPr>${text && runs(text)}</w:p>`

/**
 * The level serves directly as the style id, and the styles part defines 1 to 3.
 */
export const heading = (level: number, text: string) => paragraph(text, `<w:pStyle w:val="${level}"/>`)

/** "numbersAnew" has the definition of "numbers" and begins at 1 again. */
const LISTS = { numbers: 1, bullets: 2, numbersAnew: 3, clauses: 4, articles: 5 }

/**
 * Levels count from 0. For example, "clauses" at level 1 leads through list 4 to definition 2,
 * whose second level is numbered like "1.1".
 */
export const item = (list: keyof typeof LISTS, level: number, text: string) =>
  paragraph(text, `<w:numPr><w:ilvl w:val="${level}"/><w:numId w:val="${LISTS[list]}"/></w:numPr>`)

/** A heading that has its number from a list. */
export const numberedHeading = (list: keyof typeof LISTS, text: string) =>
  paragraph(
    text,
    `<w:pStyle w:val="1"/><w:numPr><w:ilvl w:val="0"/><w:numId w:val="${LISTS[list]}"/></w:numPr>`,
  )

export const cell = (text: string, properties = '') => `<w:tc>${properties}${paragraph(text)}</w:tc>`

export const table = (...rows: string[][]) =>
  `<w:tbl>${rows.map((cells) => `<w:tr>${cells.join('')}</w:tr>`).join('')}</w:tbl>`

/** A list's definition: for each level the format of its number, and the text around it. */
const definition = (id: number, ...levels: [format: string, text?: string][]) =>
  `<w:abstractNum w:abstractNumId="${id}">${levels
    .map(([format, text]) => `<w:numFmt w:val="${format}"/>${text ? `<w:lvlText w:val="${text}"/>` : ''}`)
    .map((look, level) => `<w:lvl w:ilvl="${level}"><w:start w:val="1"/>${look}</w:lvl>`)
    .join('')}</w:abstractNum>`
/**
 * Paragraphs name this id, and it leads on to a definition, so two lists can share one look.
 */
const list = (id: number, definition: number, override = '') =>
  `<w:num w:numId="${id}"><w:abstractNumId w:val="${definition}"/>${override}</w:num>`
const ANEW = '<w:lvlOverride w:ilvl="0"><w:startOverride w:val="1"/></w:lvlOverride>'

/**
 * The type doubles as the Id, which must be unique within a part, so a type can appear just once
 * per call.
 */
const relations = (...entries: [type: string, target: string][]) =>
  `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">${entries
    .map(
      ([type, target]) =>
        `<Relationship Id="${type}" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/${type}" Target="${target}"/>`,
    )
    .join('')}</Relationships>`

/**
 * Keys are paths inside the archive. In the numbering part, all definitions must stand before the
 * lists that use them.
 */
const PARTS = {
  '[Content_Types].xml': `<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Default Extension="xml" ContentType="application/xml"/><Override PartName="/word/document.xml" ContentType="application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml"/></Types>`,
  '_rels/.rels': relations(['officeDocument', 'word/document.xml']),
  'word/_rels/document.xml.rels': relations(
    ['styles', 'styles.xml'],
    ['numbering', 'numbering.xml'],
    ['header', 'header.xml'],
    ['footnotes', 'footnotes.xml'],
  ),
  // The Chinese Word gives its headings bare numbers as ids, and English names.
  'word/styles.xml': `<w:styles ${SPACE}>${[1, 2, 3]
    .map(
      (level) =>
        `<w:style w:type="paragraph" w:styleId="${level}"><w:name w:val="heading ${level}"/></w:style>`,
    )
    .join('')}</w:styles>`,
  'word/numbering.xml': `<w:numbering ${SPACE}>${[
    definition(0, ['decimal', '%1.'], ['decimal', '%2.']),
    definition(1, ['bullet', '•'], ['bullet', '•']),
    // Numbered like a contract: 1, 1.1, (a).
    definition(2, ['decimal', '%1'], ['decimal', '%1.%2'], ['lowerLetter', '(%3)']),
    definition(3, ['chineseCounting', '第%1条'], ['decimal', '%1.%2']),
    ...[list(1, 0), list(2, 1), list(3, 0, ANEW), list(4, 2), list(5, 3)],
  ].join('')}</w:numbering>`,
}

/** `note` is the text of the footnote "1", `header` stands above each page. */
export async function writeWordFile(
  path: string,
  blocks: string[],
  { header = '', note = '' } = {},
): Promise<void> {
  const archive = new JSZip()
  for (const [name, content] of Object.entries(PARTS)) archive.file(name, content)
  // Blocks are joined unchecked, so a caller can also produce broken XML, such as the unclosed
  // tables of makeOddFolder.
  archive.file('word/document.xml', `<w:document ${SPACE}><w:body>${blocks.join('')}</w:body></w:document>`)
  // Written even when empty, since the document's relations name this part and the footnotes.
  archive.file('word/header.xml', `<w:hdr ${SPACE}>${paragraph(header)}</w:hdr>`)
  const footnote = `<w:footnote w:id="1">${paragraph(note)}</w:footnote>`
  archive.file('word/footnotes.xml', `<w:footnotes ${SPACE}>${footnote}</w:footnotes>`)
  await writeFile(path, await archive.generateAsync({ type: 'nodebuffer' }))
}
