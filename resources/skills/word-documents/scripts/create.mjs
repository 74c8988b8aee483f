/** Makes a Word document of a Markdown text, by itself or in the looks of a template. */
import { dirname, resolve } from 'node:path'
import { needOutput, Refusal, readText, refuseToReplace, run, writeResult } from './shared/command-line.mjs'
import { isFigure, parseMarkdown, plainText } from './shared/markdown.mjs'
import { openOffice } from './shared/office-file.mjs'
import { readPicture } from './shared/picture-file.mjs'
import { isWrittenFromRight, readLanguage } from './shared/text-language.mjs'
import { countWidth } from './shared/text-width.mjs'
import { directTexts, nameLanguage } from './shared/word-language.mjs'
import {
  escapeXml,
  find,
  findAll,
  findDeep,
  get,
  isNamed,
  parseXml,
  textOf,
  writeXml,
} from './shared/xml.mjs'
import { COMMENTS, emptyPart, newDocument, partType, STYLES } from './word-styles.mjs'

const USAGE = `Usage: node create.mjs TEXT.md --out NEW.docx
  [--language de]         in which the text is written
  [--template FORM.docx]  takes its styles, header, footer and page; the text comes in place of {{content}}, or of all that it holds
  [--contents]            a table of contents
  [--header "TEXT"]       at the top of each page
  [--paper letter] [--landscape] [--no-page-numbers]   without a template`

const SPACES = {
  w: 'http://schemas.openxmlformats.org/wordprocessingml/2006/main',
  r: 'http://schemas.openxmlformats.org/officeDocument/2006/relationships',
  wp: 'http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing',
  a: 'http://schemas.openxmlformats.org/drawingml/2006/main',
  pic: 'http://schemas.openxmlformats.org/drawingml/2006/picture',
}
const DECLARED = Object.entries(SPACES)
  .map(([prefix, space]) => `xmlns:${prefix}="${space}"`)
  .join(' ')
/** The space below a table. Nearly all of it follows a tiny line, since such space is left out at the end of a page. */
const GAP = '<w:spacing w:before="0" w:after="160" w:line="20" w:lineRule="exact"/>'
/** English Metric Units: a twentieth of a point, and a pixel at 96 to the inch. */
const EMU_PER_TWENTIETH = 635
const EMU_PER_PIXEL = 9525

run(
  USAGE,
  {
    names: ['TEXT.md'],
    options: {
      out: { type: 'string' },
      language: { type: 'string' },
      template: { type: 'string' },
      contents: { type: 'boolean' },
      header: { type: 'string' },
      paper: { type: 'string' },
      landscape: { type: 'boolean' },
      'no-page-numbers': { type: 'boolean' },
    },
  },
  async (options, [source]) => {
    const out = needOutput(options.out, 'Report.docx')
    refuseToReplace(out, options.replace)
    const language = readLanguage(options.language)
    const text = await readText(source)
    const blocks = parseMarkdown(text)
    if (!blocks.length) throw new Refusal(`${source} is empty. Write the text there first.`)
    const office = options.template
      ? await openOffice(options.template, 'docx', { isTemplate: true })
      : newDocument({ paper: options.paper, isLandscape: options.landscape })
    const body = find(office.tree(office.main), 'body')
    const isRight = isWrittenFromRight(text, language)
    const finish = (root) => {
      directTexts(root, isRight)
      if (language) nameLanguage(root, language)
      return root
    }
    const writer = createWriter(office, body, dirname(resolve(source)), finish)
    const content = []
    const headings = blocks.filter(({ type, level }) => type === 'heading' && level <= 3)
    const first = blocks[0]
    const hasTitle =
      first.type === 'heading' &&
      first.level === 1 &&
      headings.filter(({ level }) => level === 1).length === 1
    if (hasTitle) content.push(writer.paragraph(first.content, { style: 'title' }))
    const rest = hasTitle ? blocks.slice(1) : blocks
    // Where the text has a single title, the headings below it begin at the first level.
    const shift = hasTitle ? 1 : 0
    if (options.contents)
      content.push(
        writer.contents(
          headings.filter((heading) => heading !== first || !hasTitle),
          shift,
        ),
      )
    content.push(await writer.blocks(rest, { shift }))
    place(office, body, finish(parseXml(`<body ${DECLARED}>${content.join('')}</body>`)).children)
    if (!options.template) writer.margins({ header: options.header, hasNumbers: !options['no-page-numbers'] })
    await writeResult(out, office.toBytes(), options.replace)
    console.log(`Written: ${out}`)
  },
)

/** Puts the text in place of "{{content}}", else of everything but the last section, which holds the page's size. */
function place(office, body, made) {
  // Each element declares its own prefixes, since a template may have chosen others.
  for (const element of made) {
    for (const [prefix, space] of Object.entries(SPACES)) element.attributes[`xmlns:${prefix}`] = space
  }
  const mark = body.children.findIndex(
    (child) => isNamed(child, 'p') && textOf(child).trim() === '{{content}}',
  )
  const children =
    mark >= 0 ? body.children.toSpliced(mark, 1, ...made) : [...made, ...findAll(body, 'sectPr').slice(-1)]
  exchange(office, office.main, body, children)
  for (const kind of ['footnote', 'endnote', 'comment']) {
    const part = office.relations(office.main).find(({ type }) => type === `${kind}s`)?.target
    if (!part) continue
    const references = [...findDeep(body, `${kind}Reference`)]
    const ids = [...new Set(references.map((reference) => get(reference, 'id')))]
    const notes = findAll(office.tree(part), kind)
    const lines = notes.filter((note) => get(note, 'type'))
    const kept = ids.flatMap((id) => notes.find((note) => get(note, 'id') === id) ?? [])
    exchange(office, part, office.tree(part), [...lines, ...kept])
    if (kind === 'comment') continue
    // Notes are numbered anew, since some programs go by their order, and not by what a reference names.
    const first = 1 + Math.max(0, ...lines.map((line) => Number(get(line, 'id'))))
    for (const { attributes } of [...references, ...kept]) {
      const key = Object.keys(attributes).find((name) => /\bid$/.test(name))
      attributes[key] = String(first + ids.indexOf(attributes[key]))
    }
  }
  if (findDeep(body, 'commentReference').next().done) office.unrelate(office.main, ...COMMENTS)
}

/** What the old text alone has named goes with it, such as pictures and links: whoever gets the file could read them. */
function exchange(office, part, element, children) {
  const read = () => Array.from(writeXml(element).matchAll(/ r:\w+="([^"]*)"/g), ([, id]) => id)
  const before = read()
  element.children = children
  const after = read()
  office.unrelate(part, ...before.filter((id) => !after.includes(id)))
}

/** `finish` is called with what was written, and gives it its direction and its language. */
function createWriter(office, body, folder, finish) {
  const main = office.main
  const pictures = new Map()
  /** The numbers of bookmarks, by the headings to which the table of contents leads. */
  const marks = new Map()
  const width = measureLine(findAll(body, 'sectPr').at(-1))
  let numbers = 0

  const partOf = (type, name, root) => {
    const known = office.relations(main).find((relation) => relation.type === type)
    if (known) return known.target
    office.write(name, emptyPart(root))
    office.declarePart(name, partType(type))
    office.relate(main, type, name)
    return name
  }
  const styles = office.tree(partOf('styles', 'word/styles.xml', 'styles'))
  const styleIds = new Map(
    findAll(styles, 'style').map((style) => [
      get(find(style, 'name'), 'val')?.toLowerCase(),
      get(style, 'styleId'),
    ]),
  )
  // A template without space between its paragraphs is meant for empty lines: the new paragraphs get some space.
  const usual = findAll(styles, 'style').find(
    (each) => get(each, 'type') === 'paragraph' && ['1', 'true'].includes(get(each, 'default')),
  )
  const spaces = [find(usual, 'pPr', 'spacing'), find(styles, 'docDefaults', 'pPrDefault', 'pPr', 'spacing')]
  const space = spaces.map((each) => get(each, 'after')).find((after) => after !== undefined)
  const apart = Number(space ?? 0) < 60 ? '<w:spacing w:after="160"/>' : ''

  /** The id of a style with this name. That of the template is taken, whatever its id is, and a missing one is added. */
  const style = (name) => {
    if (!styleIds.has(name)) {
      const made = parseXml(STYLES.get(name).replace('<w:style ', `<w:style xmlns:w="${SPACES.w}" `))
      styles.children.push(made)
      styleIds.set(name, get(made, 'styleId'))
    }
    return escapeXml(styleIds.get(name))
  }

  /** `owner` is the part of the file in which the text stands: its links are listed there. */
  const piece = (part, owner = main) => {
    if (part.isBreak) return '<w:r><w:br/></w:r>'
    const settings = [
      part.link && `<w:rStyle w:val="${style('hyperlink')}"/>`,
      part.code && '<w:rFonts w:ascii="Consolas" w:hAnsi="Consolas" w:cs="Consolas"/>',
      part.bold && '<w:b/><w:bCs/>',
      part.italic && '<w:i/><w:iCs/>',
      part.strike && '<w:strike/>',
      (part.size || part.code) && `<w:sz w:val="${2 * (part.size ?? 10)}"/>`,
      part.code && '<w:shd w:val="clear" w:color="auto" w:fill="F3F4F6"/>',
    ].filter(Boolean)
    const run = `<w:r><w:rPr>${settings.join('')}</w:rPr><w:t xml:space="preserve">${escapeXml(part.text)}</w:t></w:r>`
    if (!part.link || part.link.startsWith('#')) return run
    return `<w:hyperlink r:id="${office.relate(owner, 'hyperlink', part.link, true)}">${run}</w:hyperlink>`
  }
  const pieces = (content) =>
    content
      .map((part) => (part.picture ? pictures.get(part) : part.note ? footnote(part) : piece(part)))
      .join('')

  const RAISED = '<w:rPr><w:vertAlign w:val="superscript"/></w:rPr>'
  const footnote = ({ note }) => {
    const owner = partOf('footnotes', 'word/footnotes.xml', 'footnotes')
    const list = office.tree(owner)
    const add = (text) =>
      list.children.push(finish(parseXml(text.replace('<w:footnote ', `<w:footnote ${DECLARED} `))))
    if (!list.children.length) {
      add('<w:footnote w:type="separator" w:id="-1"><w:p><w:r><w:separator/></w:r></w:p></w:footnote>')
      add(
        '<w:footnote w:type="continuationSeparator" w:id="0"><w:p><w:r><w:continuationSeparator/></w:r></w:p></w:footnote>',
      )
    }
    const id = 1 + Math.max(...findAll(list, 'footnote').map((each) => Number(get(each, 'id'))))
    const text = note.map((part) => piece({ ...part, text: part.text ?? part.alt, size: 9 }, owner)).join('')
    const space = '<w:r><w:t xml:space="preserve"> </w:t></w:r>'
    add(
      `<w:footnote w:id="${id}"><w:p><w:pPr><w:spacing w:before="0" w:after="40" w:line="240" w:lineRule="auto"/></w:pPr><w:r>${RAISED}<w:footnoteRef/></w:r>${space}${text}</w:p></w:footnote>`,
    )
    return `<w:r>${RAISED}<w:footnoteReference w:id="${id}"/></w:r>`
  }

  const paragraph = (content, { style: name, settings = '', mark } = {}) => {
    const [start, end] = mark
      ? [`<w:bookmarkStart w:id="${mark}" w:name="${markName(mark)}"/>`, `<w:bookmarkEnd w:id="${mark}"/>`]
      : ['', '']
    return `<w:p><w:pPr>${name ? `<w:pStyle w:val="${style(name)}"/>` : ''}${settings}</w:pPr>${start}${pieces(content)}${end}</w:p>`
  }

  /** Loads the pictures of a text first, so that all the rest can be written without waiting for files. */
  const load = async (content) => {
    for (const part of content) if (part.picture) pictures.set(part, await drawPicture(part))
  }
  const drawPicture = async ({ picture, alt }) => {
    const { bytes, type, mediaType, width: across, height: down } = await readPicture(picture, folder)
    numbers += 1
    let number = numbers
    while (office.has(`word/media/added${number}.${type}`)) number += 1
    const name = `word/media/added${number}.${type}`
    office.write(name, bytes)
    office.declareEnding(type, mediaType)
    const id = office.relate(main, 'image', name)
    const scale = Math.min(
      1,
      (width * EMU_PER_TWENTIETH) / (across * EMU_PER_PIXEL),
      7_500_000 / (down * EMU_PER_PIXEL),
    )
    const size = `cx="${Math.round(across * scale * EMU_PER_PIXEL)}" cy="${Math.round(down * scale * EMU_PER_PIXEL)}"`
    const label = `id="${9000 + number}" name="Picture ${number}" descr="${escapeXml(alt)}"`
    return `<w:r><w:drawing><wp:inline distT="0" distB="0" distL="0" distR="0"><wp:extent ${size}/><wp:docPr ${label}/><a:graphic><a:graphicData uri="${SPACES.pic}"><pic:pic><pic:nvPicPr><pic:cNvPr ${label}/><pic:cNvPicPr/></pic:nvPicPr><pic:blipFill><a:blip r:embed="${id}"/><a:stretch><a:fillRect/></a:stretch></pic:blipFill><pic:spPr><a:xfrm><a:off x="0" y="0"/><a:ext ${size}/></a:xfrm><a:prstGeom prst="rect"><a:avLst/></a:prstGeom></pic:spPr></pic:pic></a:graphicData></a:graphic></wp:inline></w:drawing></w:r>`
  }

  /** Adds a list that counts for itself, and answers its number. */
  const numbering = (isOrdered, start) => {
    const list = office.tree(partOf('numbering', 'word/numbering.xml', 'numbering'))
    const ids = (name, key) => findAll(list, name).map((entry) => Number(get(entry, key)))
    const abstract = Math.max(0, ...ids('abstractNum', 'abstractNumId')) + 1
    const number = Math.max(0, ...ids('num', 'numId')) + 1
    const levels = Array.from({ length: 9 }, (_, level) => {
      const [format, text] = isOrdered
        ? [['decimal', 'lowerLetter', 'lowerRoman'][level % 3], `%${level + 1}.`]
        : ['bullet', ['•', '–', '▪'][level % 3]]
      return `<w:lvl w:ilvl="${level}"><w:start w:val="${level ? 1 : start}"/><w:numFmt w:val="${format}"/><w:lvlText w:val="${text}"/><w:lvlJc w:val="left"/><w:pPr><w:ind w:left="${(level + 1) * 400}" w:hanging="400"/></w:pPr></w:lvl>`
    }).join('')
    const made = parseXml(
      `<x xmlns:w="${SPACES.w}"><w:abstractNum xmlns:w="${SPACES.w}" w:abstractNumId="${abstract}"><w:multiLevelType w:val="hybridMultilevel"/>${levels}</w:abstractNum><w:num xmlns:w="${SPACES.w}" w:numId="${number}"><w:abstractNumId w:val="${abstract}"/></w:num></x>`,
    ).children
    // Word needs all `abstractNum` elements before the first `num`.
    const place = list.children.findIndex((child) => isNamed(child, 'num'))
    list.children.splice(place < 0 ? list.children.length : place, 0, made[0])
    list.children.push(made[1])
    return number
  }

  async function list({ isOrdered, start, items }, level) {
    const number = numbering(isOrdered, start)
    const parts = []
    for (const item of items) {
      const [first, ...rest] = item
      const isText = first?.type === 'paragraph'
      const mark = `<w:numPr><w:ilvl w:val="${Math.min(level, 8)}"/><w:numId w:val="${number}"/></w:numPr><w:ind w:left="${(level + 1) * 400}" w:hanging="400"/>`
      if (isText) await load(first.content)
      parts.push(paragraph(isText ? first.content : [], { style: 'list paragraph', settings: mark }))
      parts.push(
        await blocks(isText ? rest : item, {
          level: level + 1,
          settings: `<w:ind w:left="${(level + 1) * 400}"/>`,
        }),
      )
    }
    return parts.join('')
  }

  async function table({ sides, rows }) {
    for (const cell of rows.flat()) {
      await load(cell)
      if (isFigure(cell)) for (const part of cell) part.text = part.text?.replaceAll(' ', '\u00a0')
    }
    const texts = sides.map((_, column) => rows.map((row) => plainText(row[column])))
    const { widths, size } = divideWidth(texts, width)
    const cells = (row, isHead) =>
      row.map((content, column) => {
        const shade = isHead ? '<w:shd w:val="clear" w:color="auto" w:fill="E8EDF3"/>' : ''
        const text = content.map((part) => ({ ...part, ...(isHead && { bold: true }), size }))
        for (const [index, part] of content.entries())
          if (part.picture) pictures.set(text[index], pictures.get(part))
        return `<w:tc><w:tcPr><w:tcW w:w="${widths[column]}" w:type="dxa"/>${shade}</w:tcPr>${paragraph(text, { settings: `<w:spacing w:before="0" w:after="0"/><w:jc w:val="${sides[column]}"/>` })}</w:tc>`
      })
    const lines = rows.map(
      (row, index) =>
        `<w:tr><w:trPr><w:cantSplit/>${index ? '' : '<w:tblHeader/>'}</w:trPr>${cells(row, index === 0).join('')}</w:tr>`,
    )
    const grid = widths.map((each) => `<w:gridCol w:w="${each}"/>`).join('')
    const settings = `<w:tblPr><w:tblStyle w:val="${style('table grid')}"/><w:tblW w:w="${width}" w:type="dxa"/><w:tblLayout w:type="fixed"/><w:tblLook w:val="04A0" w:firstRow="1"/></w:tblPr>`
    // Without a paragraph between them, two tables grow together.
    return `<w:tbl>${settings}<w:tblGrid>${grid}</w:tblGrid>${lines.join('')}</w:tbl><w:p><w:pPr>${GAP}</w:pPr></w:p>`
  }

  async function block(each, { shift = 0, level = 0, settings = '', name }) {
    switch (each.type) {
      case 'heading':
        await load(each.content)
        return paragraph(each.content, {
          style: `heading ${Math.max(1, each.level - shift)}`,
          mark: marks.get(each),
        })
      case 'paragraph':
        await load(each.content)
        return paragraph(each.content, { style: name, settings: apart + settings })
      case 'list':
        return list(each, level)
      case 'table':
        return table(each)
      case 'quote':
        return blocks(each.blocks, { shift, level, name: 'quote' })
      case 'code':
        return `${each.lines.map((line) => paragraph([{ text: line }], { style: 'source code' })).join('')}${paragraph([], { settings: GAP })}`
      case 'pageBreak':
        return '<w:p><w:r><w:br w:type="page"/></w:r></w:p>'
      default:
        return '<w:p><w:pPr><w:pBdr><w:bottom w:val="single" w:sz="6" w:space="1" w:color="BFC7D1"/></w:pBdr></w:pPr></w:p>'
    }
  }
  async function blocks(all, context) {
    const made = []
    for (const each of all) made.push(await block(each, context))
    return made.join('')
  }

  /** The table of contents. Word fills in the pages when the document is opened; until then it lists only the headings. */
  const contents = (headings, shift) => {
    const field = (kind) =>
      `<w:r><w:fldChar w:fldCharType="${kind}"${kind === 'begin' ? ' w:dirty="true"' : ''}/></w:r>`
    const begin = `${field('begin')}<w:r><w:instrText xml:space="preserve"> TOC \\o "1-3" \\h \\z \\u </w:instrText></w:r>${field('separate')}`
    const lines = headings.map((heading, index) => {
      marks.set(heading, FIRST_MARK + index)
      const text = `<w:r><w:t xml:space="preserve">${escapeXml(plainText(heading.content))}</w:t></w:r>`
      const name = style(`toc ${Math.min(3, Math.max(1, heading.level - shift))}`)
      const link = `<w:hyperlink w:anchor="${markName(FIRST_MARK + index)}">${text}</w:hyperlink>`
      return `<w:p><w:pPr><w:pStyle w:val="${name}"/></w:pPr>${index ? '' : begin}${link}</w:p>`
    })
    const isChinese = headings.some(({ content }) => /[\u4e00-\u9fff]/.test(plainText(content)))
    return headings.length
      ? paragraph([{ text: isChinese ? '目录' : 'Contents' }], { style: 'toc heading' }) +
          lines.join('') +
          `<w:p>${field('end')}</w:p>`
      : ''
  }

  /** Header and footer of a document without a template. */
  const margins = ({ header, hasNumbers }) => {
    const section = findAll(body, 'sectPr').at(-1)
    const add = (kind, text) => {
      const name = `word/${kind}1.xml`
      office.write(
        name,
        `<w:${kind === 'header' ? 'hdr' : 'ftr'} ${DECLARED}>${text}</w:${kind === 'header' ? 'hdr' : 'ftr'}>`,
      )
      finish(office.tree(name))
      office.declarePart(name, partType(kind))
      const attributes = { 'w:type': 'default', 'r:id': office.relate(main, kind, name) }
      section.children.unshift({ name: `w:${kind}Reference`, attributes, children: [] })
    }
    if (hasNumbers) {
      add(
        'footer',
        `<w:p><w:pPr><w:pStyle w:val="${style('footer')}"/></w:pPr><w:fldSimple w:instr=" PAGE "><w:r><w:t>1</w:t></w:r></w:fldSimple></w:p>`,
      )
    }
    if (header) add('header', paragraph([{ text: header }], { style: 'header' }))
  }

  return { paragraph, blocks, contents, margins }
}

/** The number of the first bookmark, high enough to be free in a template that has bookmarks of its own. */
const FIRST_MARK = 90_000
const markName = (mark) => `_Toc${mark}`

const SIZES = [undefined, 10, 9, 8, 7]
const BODY_SIZE = 11
/** The width of a letter on average, as a part of its height. */
const LETTER = 0.62
/** How much wider the headings of a table are, since they are bold. */
const HEAD = 1.15
const CELL_MARGINS = 230
/** The longest word that is never broken, in letters. Longer ones are mostly addresses, which nobody writes by hand. */
const LONGEST_WORD = 26

/** An M is wider than most letters. */
const measure = (word) => countWidth(word) + (word.match(/[MWmw@%]/g)?.length ?? 0) * 0.6
const longestWord = (texts) => Math.max(0, ...texts.flatMap((text) => text.split(/[^\S\u00a0]/)).map(measure))

/** Each column has room for its longest word, if need be in smaller letters; the rest goes to those with long texts. */
function divideWidth(columns, width) {
  const measured = columns.map((texts) => ({
    word: Math.min(
      LONGEST_WORD,
      Math.max(3, HEAD * longestWord(texts.slice(0, 1)), longestWord(texts.slice(1))),
    ),
    text: Math.min(60, Math.max(3, ...texts.map(countWidth))),
  }))
  const sum = (numbers) => numbers.reduce((one, other) => one + other, 0)
  for (const size of SIZES) {
    const letter = LETTER * (size ?? BODY_SIZE) * 20
    const least = measured.map(({ word }) => word * letter + CELL_MARGINS)
    const left = width - sum(least)
    if (left < 0 && size !== SIZES.at(-1)) continue
    const wishes = measured.map(({ word, text }) => text - word + 1)
    const widths = least.map((each, column) =>
      Math.round(left < 0 ? (each / sum(least)) * width : each + (wishes[column] / sum(wishes)) * left),
    )
    return { widths, size }
  }
}

/** The width between the margins, in twentieths of a point. */
function measureLine(section) {
  const number = (element, name, otherwise) => Number(get(find(section, element), name) ?? otherwise)
  return number('pgSz', 'w', 11906) - number('pgMar', 'left', 1440) - number('pgMar', 'right', 1440)
}
