/**
 * Writes a Word document as Markdown, from what the package has read of it: its own Markdown has no tables, and begins
 * each list anew that a paragraph interrupts. Pictures are left out. Text stays as it was typed, without "\" before "*"
 * or "_", since it is read by people too.
 */

/** A part of the document, with the fields of its type. */
interface Part {
  type: string
  children?: Part[]
  /** Of a text. */
  value?: string
  styleId?: string | null
  styleName?: string | null
  numbering?: ListLevel | null
  isBold?: boolean
  isItalic?: boolean
  isStrikethrough?: boolean
  href?: string
  checked?: boolean
  breakType?: string
  colSpan?: number
  rowSpan?: number
}

export interface WordDocument extends Part {
  notes: { resolve(reference: Part): { body: Part[] } | null }
}

/** One object for each level of each list of the document. */
interface ListLevel {
  isOrdered: boolean
  level: string
}

interface Block {
  text: string
  isItem?: boolean
}

export function writeMarkdown(document: WordDocument): string {
  const counts = new Map<ListLevel, number>()
  const notes: Part[] = []
  /** How far the text of an item stands in, at each level of the list that is being written. */
  let indents: number[] = []

  const writeBlock = (part: Part): Block[] => {
    if (part.type === 'table') {
      indents = []
      return writeTable(part)
    }
    if (part.type !== 'paragraph') return (part.children ?? []).flatMap(writeBlock)
    const heading = headingLevel(part)
    const text = writeInline(part, notes, heading > 0).trim()
    if (!text) return []
    if (heading) return [{ text: `${'#'.repeat(heading)} ${text.replaceAll('\n', ' ')}` }]
    if (part.numbering) return [{ text: writeItem(text, part.numbering), isItem: true }]
    indents = []
    return [{ text: text.replaceAll('\n', '  \n') }]
  }

  const markItem = (list: ListLevel): string => {
    const count = (counts.get(list) ?? 0) + 1
    counts.set(list, count)
    for (const deeper of counts.keys()) if (Number(deeper.level) > Number(list.level)) counts.delete(deeper)
    return list.isOrdered ? `${count}. ` : '- '
  }

  const writeItem = (text: string, list: ListLevel): string => {
    const level = Number(list.level) || 0
    const mark = markItem(list)
    const before = indents[level - 1] ?? 0
    indents = [...indents.slice(0, level), before + mark.length]
    return `${' '.repeat(before)}${mark}${text.replaceAll('\n', `  \n${' '.repeat(before + mark.length)}`)}`
  }

  const writeTable = (table: Part): Block[] => {
    const rows = placeCells(table)
    const [first] = rows[0] ?? []
    // A frame around a text, as Word makes them.
    if (first && rows.flat().length === 1) return (first.children ?? []).flatMap(writeBlock)
    const width = Math.max(...rows.map((row) => row.length))
    const lines = rows.map((row) => {
      const cells = Array.from({ length: width }, (_, column) => writeCell(row[column]))
      return `| ${cells.join(' | ')} |`
    })
    return width > 0 ? [{ text: lines.toSpliced(1, 0, `|${' --- |'.repeat(width)}`).join('\n') }] : []
  }

  /** All in one line, as a table wants it. */
  const writeCell = (cell: Part | undefined): string => {
    const texts = paragraphsOf(cell).map((part) => {
      const text = writeInline(part, notes).trim()
      return text && part.numbering ? markItem(part.numbering) + text : text
    })
    return texts.filter(Boolean).join('\n').replaceAll('\n', '<br>').replaceAll('|', '\\|')
  }

  const blocks = (document.children ?? []).flatMap(writeBlock)
  // One note may refer to another, which then comes behind it.
  for (const [index, note] of notes.entries()) {
    const body = document.notes.resolve(note)?.body ?? []
    const text = body.map((part) => writeInline(part, notes).trim()).join(' ')
    blocks.push({ text: `[^${index + 1}]: ${text}` })
  }
  return joinBlocks(blocks)
}

const joinBlocks = (blocks: Block[]): string =>
  blocks.reduce(
    (all, { text, isItem }, index) =>
      index ? `${all}${isItem && blocks[index - 1]?.isItem ? '\n' : '\n\n'}${text}` : text,
    '',
  )

/** 0 for what is none. Word calls its own styles by these names in every language. */
function headingLevel({ styleId, styleName }: Part): number {
  if (/^title$/i.test(styleName ?? '')) return 1
  const level = /^heading ?([1-9])$/i.exec(styleName ?? '') ?? /^Heading([1-9])$/.exec(styleId ?? '')
  return Math.min(6, Number(level?.[1] ?? 0))
}

function paragraphsOf(part: Part | undefined): Part[] {
  return part?.type === 'paragraph' ? [part] : (part?.children ?? []).flatMap(paragraphsOf)
}

/** The cells by row and column; what a merged one takes up besides stays empty. */
function placeCells({ children = [] }: Part): (Part | undefined)[][] {
  const rows: (Part | undefined)[][] = children.map(() => [])
  const isTaken = rows.map(() => new Set<number>())
  for (const [index, row] of children.entries()) {
    let column = 0
    for (const cell of row.children ?? []) {
      while (isTaken[index]?.has(column)) column++
      const { colSpan = 1, rowSpan = 1 } = cell
      for (const [taken, place] of isTaken.slice(index, index + rowSpan).entries()) {
        for (let next = column; next < column + colSpan; next++) {
          place.add(next)
          const target = rows[index + taken]
          if (target) target[next] = taken || next > column ? undefined : cell
        }
      }
      column += colSpan
    }
  }
  return rows
}

interface Look {
  /** What stands around the text: "**", "*", "~~". */
  marks: string
  href?: string | undefined
}

interface Span extends Look {
  text: string
}

function writeInline(part: Part, notes: Part[], isPlain = false): string {
  const spans: Span[] = []
  const add = (text: string, look: Look) => {
    const last = spans.at(-1)
    // Word parts a sentence wherever it was corrected.
    if (last && last.marks === look.marks && last.href === look.href) last.text += text
    else spans.push({ text, ...look })
  }
  const read = (part: Part, look: Look) => {
    if (part.type === 'text') add(part.value ?? '', look)
    else if (part.type === 'tab') add('\t', look)
    else if (part.type === 'break') add(part.breakType === 'line' ? '\n' : ' ', look)
    else if (part.type === 'checkbox') add(part.checked ? '[x] ' : '[ ] ', look)
    else if (part.type === 'noteReference') add(`[^${notes.push(part)}]`, look)
    const inner = {
      marks: part.type === 'run' && !isPlain ? marksOf(part) : look.marks,
      href: part.type === 'hyperlink' ? part.href : look.href,
    }
    for (const child of part.children ?? []) read(child, inner)
  }
  read(part, { marks: '' })
  return spans.map(writeSpan).join('')
}

function marksOf({ isBold, isItalic, isStrikethrough, styleName }: Part): string {
  const bold = isBold || styleName === 'Strong' ? '**' : ''
  const italic = isItalic || styleName === 'Emphasis' ? '*' : ''
  return (isStrikethrough ? '~~' : '') + bold + italic
}

/** Marks count only where they touch the text. */
function writeSpan({ text, marks, href }: Span): string {
  const [, before = '', inner = '', after = ''] = /^(\s*)([\s\S]*?)(\s*)$/.exec(text) ?? []
  if (!inner) return text
  const linked = href && href !== inner ? `[${inner}](${href})` : inner
  return `${before}${marks}${linked}${[...marks].reverse().join('')}${after}`
}

/**
 * The package tells the lists of a document apart by their definitions. Where two share one, and the second begins anew,
 * it gets one of its own here.
 */
export function partLists(numbering: string): string {
  const definitions = numbering.match(/<w:abstractNum [\s\S]*?<\/w:abstractNum>/g) ?? []
  const copies: string[] = []
  const lists = numbering.replace(/<w:num [\s\S]*?<\/w:num>/g, (list) => {
    const shared = /<w:abstractNumId w:val="([^"]*)"/.exec(list)?.[1]
    if (shared === undefined || !list.includes('<w:startOverride')) return list
    const definition = definitions.find((text) => text.includes(`w:abstractNumId="${shared}"`))
    if (!definition) return list
    const own = `${shared}-${copies.length}`
    copies.push(
      definition
        .replace(`w:abstractNumId="${shared}"`, `w:abstractNumId="${own}"`)
        .replace(/<w:pStyle [^>]*\/>/g, ''),
    )
    return list.replace(/(<w:abstractNumId w:val=")[^"]*/, `$1${own}`)
  })
  return copies.length ? lists.replace(/<w:num /, () => `${copies.join('')}<w:num `) : numbering
}
