/** A document with the looks that a text gets without a template, and the styles that a template may lack. */
import { newOffice } from './shared/office-file.mjs'

const TYPE = 'application/vnd.openxmlformats-officedocument.wordprocessingml'
/**
 * The pieces of XML below use the prefix "w" without declaring it, so they are valid only inside a
 * root that carries these declarations.
 */
const SPACES =
  'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main" xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships"'

/**
 * Sizes are in half points and spaces in twentieths of a point: 34 is 17 pt, and 400 is 20 pt. The
 * outline level counts from zero, so "heading 1" gets 0. keepNext holds a heading on the same page
 * as the text after it.
 */
const heading = (level, size, before, colour = '1F3A5F') =>
  `<w:style w:type="paragraph" w:styleId="Heading${level}"><w:name w:val="heading ${level}"/><w:basedOn w:val="Normal"/><w:next w:val="Normal"/><w:uiPriority w:val="9"/><w:qFormat/><w:pPr><w:keepNext/><w:keepLines/><w:spacing w:before="${before}" w:after="80" w:line="259" w:lineRule="auto"/><w:outlineLvl w:val="${level - 1}"/></w:pPr><w:rPr><w:b/><w:bCs/><w:color w:val="${colour}"/><w:sz w:val="${size}"/><w:szCs w:val="${size}"/></w:rPr></w:style>`

/**
 * "settings" goes into the paragraph's properties and "text" into those of its letters. Both are
 * put in as they are, so they must be well-formed XML, with elements in the order that the schema
 * asks for.
 */
const paragraph = (id, name, settings, text = '', base = 'Normal') =>
  `<w:style w:type="paragraph" w:customStyle="0" w:styleId="${id}"><w:name w:val="${name}"/><w:basedOn w:val="${base}"/><w:qFormat/><w:pPr>${settings}</w:pPr><w:rPr>${text}</w:rPr></w:style>`

/**
 * Widths of borders are in eighths of a point, so 4 draws a line of half a point.
 */
const line = (side, colour) => `<w:${side} w:val="single" w:sz="4" w:space="0" w:color="${colour}"/>`
/**
 * The tab at 9026 sets page numbers at the right edge of the text on upright A4: 11906 less two
 * margins of 1440. Each level is indented by 240 more, so level 3 begins at 480.
 */
const contents = (level) =>
  paragraph(
    `TOC${level}`,
    `toc ${level}`,
    `<w:tabs><w:tab w:val="right" w:leader="dot" w:pos="9026"/></w:tabs><w:spacing w:after="60"/><w:ind w:left="${(level - 1) * 240}"/>`,
  )

/** By their names in lower case, which are the same in every language of the program. */
export const STYLES = new Map([
  [
    'title',
    paragraph(
      'Title',
      'Title',
      '<w:spacing w:before="0" w:after="200" w:line="240" w:lineRule="auto"/>',
      '<w:b/><w:bCs/><w:color w:val="1F3A5F"/><w:sz w:val="52"/><w:szCs w:val="52"/>',
    ),
  ],
  ['heading 1', heading(1, 34, 400)],
  ['heading 2', heading(2, 28, 300)],
  ['heading 3', heading(3, 24, 240)],
  ['heading 4', heading(4, 22, 200)],
  ['heading 5', heading(5, 22, 200, '595959')],
  ['heading 6', heading(6, 20, 200, '595959')],
  [
    'list paragraph',
    paragraph('ListParagraph', 'List Paragraph', '<w:spacing w:after="60"/><w:ind w:left="720"/>'),
  ],
  [
    'quote',
    paragraph(
      'Quote',
      'Quote',
      `<w:pBdr>${'<w:left w:val="single" w:sz="18" w:space="12" w:color="B8C4D2"/>'}</w:pBdr><w:ind w:left="360"/>`,
      '<w:color w:val="4A4A4A"/>',
    ),
  ],
  [
    'source code',
    paragraph(
      'SourceCode',
      'Source Code',
      '<w:shd w:val="clear" w:color="auto" w:fill="F3F4F6"/><w:spacing w:before="0" w:after="0" w:line="240" w:lineRule="auto"/><w:ind w:left="120" w:right="120"/>',
      '<w:rFonts w:ascii="Consolas" w:hAnsi="Consolas" w:cs="Consolas"/><w:noProof/><w:sz w:val="19"/>',
    ),
  ],
  [
    'header',
    paragraph(
      'Header',
      'header',
      '<w:tabs><w:tab w:val="right" w:pos="9026"/></w:tabs><w:spacing w:after="0"/>',
      '<w:color w:val="6B7280"/><w:sz w:val="18"/>',
    ),
  ],
  [
    'footer',
    paragraph(
      'Footer',
      'footer',
      '<w:spacing w:after="0"/><w:jc w:val="center"/>',
      '<w:color w:val="6B7280"/><w:sz w:val="18"/>',
    ),
  ],
  [
    'toc heading',
    paragraph(
      'TOCHeading',
      'TOC Heading',
      '<w:keepNext/><w:spacing w:before="240" w:after="120"/>',
      '<w:b/><w:color w:val="1F3A5F"/><w:sz w:val="28"/>',
    ),
  ],
  ['toc 1', contents(1)],
  ['toc 2', contents(2)],
  ['toc 3', contents(3)],
  [
    'hyperlink',
    '<w:style w:type="character" w:styleId="Hyperlink"><w:name w:val="Hyperlink"/><w:rPr><w:color w:val="0B5CAD"/><w:u w:val="single"/></w:rPr></w:style>',
  ],
  [
    'table grid',
    `<w:style w:type="table" w:styleId="TableGrid"><w:name w:val="Table Grid"/><w:basedOn w:val="TableNormal"/><w:pPr><w:spacing w:after="0" w:line="240" w:lineRule="auto"/></w:pPr><w:tblPr><w:tblBorders>${['top', 'left', 'bottom', 'right', 'insideH', 'insideV'].map((side) => line(side, 'BFC7D1')).join('')}</w:tblBorders></w:tblPr></w:style>`,
  ],
])

/**
 * What holds for any text without a style of its own: letters of 11 pt, lines at 276/240, which is
 * 1.15 times the single height, and 7 pt after a paragraph. The ids "Normal" and "TableNormal"
 * must stay, since the entries of STYLES are based on them.
 */
const NORMAL =
  '<w:docDefaults><w:rPrDefault><w:rPr><w:rFonts w:ascii="Calibri" w:hAnsi="Calibri" w:eastAsia="Microsoft YaHei" w:cs="Calibri"/><w:sz w:val="22"/><w:szCs w:val="22"/><w:lang w:eastAsia="zh-CN" w:bidi="ar-SA"/></w:rPr></w:rPrDefault><w:pPrDefault><w:pPr><w:spacing w:after="140" w:line="276" w:lineRule="auto"/></w:pPr></w:pPrDefault></w:docDefaults><w:style w:type="paragraph" w:default="1" w:styleId="Normal"><w:name w:val="Normal"/><w:qFormat/></w:style><w:style w:type="table" w:default="1" w:styleId="TableNormal"><w:name w:val="Normal Table"/><w:tblPr><w:tblInd w:w="0" w:type="dxa"/><w:tblCellMar><w:top w:w="50" w:type="dxa"/><w:left w:w="108" w:type="dxa"/><w:bottom w:w="50" w:type="dxa"/><w:right w:w="108" w:type="dxa"/></w:tblCellMar></w:tblPr></w:style>'

/**
 * Width and height of the upright sheet in twentieths of a point, 1440 to the inch: 12240 by 15840
 * is 8.5 by 11 inches.
 */
const PAPERS = { a4: [11906, 16838], letter: [12240, 15840] }

/**
 * The new document has an empty body and only the styles in NORMAL. One from STYLES has to be
 * added to the styles part before a paragraph can use its looks.
 */
export function newDocument({ paper = 'a4', isLandscape = false }) {
  // An unknown paper falls back to A4 without an error.
  const [short, long] = PAPERS[paper] ?? PAPERS.a4
  // Turning the page needs swapped sides as well as the word "landscape": the letter format
  // becomes 15840 wide and 12240 high.
  const size = isLandscape
    ? `w:w="${long}" w:h="${short}" w:orient="landscape"`
    : `w:w="${short}" w:h="${long}"`
  // The relationship ties the styles to the document; without it Word would not find them. Its
  // target is relative to the folder "word". In the body, sectPr has to stay the last element, so
  // text goes in before it.
  return newOffice('word/document.xml', {
    'word/document.xml': {
      type: `${TYPE}.document.main+xml`,
      text: `<w:document ${SPACES}><w:body><w:sectPr><w:pgSz ${size}/><w:pgMar w:top="1440" w:right="1440" w:bottom="1300" w:left="1440" w:header="708" w:footer="600" w:gutter="0"/></w:sectPr></w:body></w:document>`,
    },
    'word/styles.xml': { type: `${TYPE}.styles+xml`, text: `<w:styles ${SPACES}>${NORMAL}</w:styles>` },
    'word/_rels/document.xml.rels': {
      text: '<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"><Relationship Id="rId1" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/styles" Target="styles.xml"/></Relationships>',
    },
  })
}

/**
 * Gives a root without content: "comments" becomes one empty "w:comments" element with both
 * namespaces, ready to take children.
 */
export const emptyPart = (root) => `<w:${root} ${SPACES}/>`
/**
 * For example, "comments" gives the content type that ends in "wordprocessingml.comments+xml".
 */
export const partType = (name) => `${TYPE}.${name}+xml`

/** The parts that comments have: their texts, what newer programs add to these, and who wrote them. */
export const COMMENTS = ['comments', 'commentsExtended', 'commentsIds', 'commentsExtensible', 'people']
