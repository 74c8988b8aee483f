/** Writes what a Word document says as Markdown. Text stays as it was typed, since people read it, too. */
import { basename, join } from 'node:path'
import { createParagraphs } from './word-paragraphs.mjs'
import { makePlain } from './word-plain.mjs'
import { find, findAll, findDeep, get, isNamed, isSwitchedOn, textOf } from './xml.mjs'

/**
 * `showsChanges` marks tracked changes; otherwise all count as accepted. `pictures` is the folder in which they lie.
 * `isOnlyTyped` leaves out what Word writes by itself: numbers and tables of contents.
 */
export function readWord(office, { showsChanges = false, pictures = '', isOnlyTyped = false } = {}) {
  const { main } = office
  const describe = createParagraphs(office)
  const parts = new Map()
  const notes = []

  /** A part, with what its paragraphs are. */
  const open = (part) => {
    if (!parts.has(part)) {
      makePlain(office, part)
      const root = office.tree(part)
      parts.set(part, {
        root,
        kinds: describe(root),
        targets: new Map(office.relations(part).map(({ id, target }) => [id, target])),
        entries: new Map(root.children.map((entry) => [get(entry, 'id'), entry])),
        fields: [],
      })
    }
    return parts.get(part)
  }

  /** The pieces of a paragraph, each with its own look. */
  const readPieces = (elements, from) => {
    const pieces = []
    const add = (text, marks = '', link = '') => {
      const last = pieces.at(-1)
      // Pieces with the same look are joined: Word splits a sentence wherever it was corrected.
      if (last?.marks === marks && last.link === link) last.text += text
      else if (text) pieces.push({ text, marks, link })
    }
    const walk = (child, link) => {
      if (isNamed(child, 'r')) return readRun(child, link)
      const isGone = isNamed(child, 'del') || isNamed(child, 'moveFrom')
      const isNew = isNamed(child, 'ins') || isNamed(child, 'moveTo')
      if (typeof child === 'string' || isNamed(child, 'pPr') || (isGone && !showsChanges)) return
      const inner = isNamed(child, 'hyperlink') ? (from.targets.get(get(child, 'id')) ?? link) : link
      const marks = showsChanges && ((isGone && ['{-', '-}']) || (isNew && ['{+', '+}']))
      if (marks) add(marks[0])
      for (const each of child.children) walk(each, inner)
      if (marks) add(marks[1])
    }
    const readRun = (run, link) => {
      const settings = find(run, 'rPr')
      const marks = [
        isSwitchedOn(settings, 'strike') && '~~',
        isSwitchedOn(settings, 'b') && '**',
        isSwitchedOn(settings, 'i') && '*',
      ]
      const look = marks.filter(Boolean).join('')
      for (const child of run.children) {
        if (isNamed(child, 'fldChar')) followField(from.fields, get(child, 'fldCharType'))
        else if (isNamed(child, 'instrText')) from.fields.at(-1)?.code.push(textOf(child))
        // A field begins with its code, and shows only the result behind it.
        else if (from.fields.every((field) => field.isShown)) {
          const target = from.fields.findLast((field) => field.link)?.link
          const isText = !/drawing|pict|object|Reference$/.test(child.name)
          add(readPart(child, from), isText ? look : '', link || target)
        }
      }
    }
    for (const element of elements) walk(element, '')
    return pieces
  }

  const readPart = (child, from) => {
    if (isNamed(child, 't') || isNamed(child, 'delText')) return textOf(child)
    if (isNamed(child, 'tab')) return '\t'
    if (isNamed(child, 'cr')) return '\n'
    if (isNamed(child, 'br')) return ['page', 'column'].includes(get(child, 'type')) ? ' ' : '\n'
    if (isNamed(child, 'noBreakHyphen')) return '‑'
    const [, kind] = /(footnote|endnote|comment)Reference$/.exec(child.name) ?? []
    if (kind) return readNote(kind, get(child, 'id'))
    return ['drawing', 'pict', 'object'].some((name) => isNamed(child, name)) ? readPictures(child, from) : ''
  }

  const readPictures = (element, { targets }) => {
    const [label] = findDeep(element, 'docPr')
    const name = (get(label, 'descr') ?? '').replace(/[\s[\]]+/g, ' ')
    return [...findDeep(element, 'blip'), ...findDeep(element, 'imagedata')]
      .map((picture) => get(picture, 'embed') ?? get(picture, 'id') ?? get(picture, 'link'))
      .map((id) => targets.get(id))
      .filter(Boolean)
      .map((target) => `![${name}](${join(pictures, basename(target)).replaceAll('\\', '/')})`)
      .join(' ')
  }

  const readNote = (kind, id) => {
    const part = office.relations(main).find(({ type }) => type === `${kind}s`)?.target
    if (!part || !office.has(part)) return ''
    const from = open(part)
    const entry = from.entries.get(id)
    if (!entry) return ''
    const author = kind === 'comment' ? `Comment by ${get(entry, 'author') ?? 'somebody'}: ` : ''
    const place = notes.push('')
    notes[place - 1] = author + inOneLine(readBlocks(entry, from), ' ')
    return `[^${place}]`
  }

  const readTable = (table, from, isInCell) => {
    const rows = findAll(table, 'tr').filter((row) => showsChanges || !find(row, 'trPr', 'del'))
    const cells = rows.map((row) => findAll(row, 'tc'))
    // A table with a single cell is a frame around a text, and Markdown has no table in the cell of another: both are read
    // as text.
    if (cells.flat().length === 1 || isInCell)
      return cells.flat().flatMap((cell) => readBlocks(cell, from, isInCell))
    const lines = cells.map((row) =>
      row.flatMap((cell) => {
        const settings = find(cell, 'tcPr')
        const merged = find(settings, 'vMerge')
        const goesOn = merged && get(merged, 'val') !== 'restart'
        const text = goesOn ? '' : inOneLine(readBlocks(cell, from, true), '<br>').replaceAll('|', '\\|')
        const span = Number(get(find(settings, 'gridSpan'), 'val') ?? 1)
        return [text, ...Array(Math.max(0, Math.min(span, 100) - 1)).fill('')]
      }),
    )
    const width = Math.max(0, ...lines.map((row) => row.length))
    if (!width) return []
    const write = (row) => `| ${Array.from({ length: width }, (_, index) => row[index] ?? '').join(' | ')} |`
    const [first, ...others] = lines.map(write)
    return [{ kind: 'table', text: [first, `|${' --- |'.repeat(width)}`, ...others].join('\n') }]
  }

  const body = find(open(main).root, 'body')

  function readBlocks(parent, from, isInCell = false) {
    const blocks = []
    /** How far the text of a list entry is indented, for each depth of the list that is being written. */
    let indents = []
    /** The content of paragraphs whose end was deleted: the next paragraph goes on with it. */
    let open = []
    for (const child of parent.children) {
      if (isNamed(child, 'tbl')) blocks.push(...readTable(child, from, isInCell))
      else if (!isNamed(child, 'p')) blocks.push(...(child.children ? readBlocks(child, from, isInCell) : []))
      if (!isNamed(child, 'p')) continue
      const { style, heading, label, depth } = from.kinds.get(child)
      const elements = [...open, ...child.children]
      open = !showsChanges && find(child, 'pPr', 'rPr', 'del') ? elements : []
      if (open.length || (isOnlyTyped && style.startsWith('toc '))) continue
      const pieces = readPieces(elements, from)
      const text = pieces.map(writePiece).join('').replaceAll('-}{-', '').trim()
      if (!text) continue
      const number = label && label !== '•' && !isOnlyTyped ? `${label} ` : ''
      if (heading) {
        const words = pieces.map((piece) => writePiece({ ...piece, marks: '' })).join('')
        blocks.push({
          kind: 'heading',
          text: `${'#'.repeat(heading)} ${number}${words.trim().replaceAll('\n', ' ')}`,
        })
      } else if (style === 'source code') blocks.push({ kind: 'code', text })
      else if (style.endsWith('quote'))
        blocks.push({ kind: 'quote', text: `> ${text.replaceAll('\n', '  \n> ')}` })
      else if (label) {
        // Numbers such as "(a)" and "4.2" are no marks of a list in Markdown: such an entry is a paragraph.
        const isMark = !number || /^\d{1,9}[.)] $/.test(number)
        const before = indents[depth - 1] ?? 0
        const mark = number || '- '
        const indent = before + (isMark ? mark.length : 0)
        indents = [...indents.slice(0, depth), indent]
        blocks.push({
          kind: isMark ? 'list' : 'clause',
          text: ' '.repeat(before) + mark + text.replaceAll('\n', `  \n${' '.repeat(indent)}`),
        })
      } else blocks.push({ kind: 'paragraph', text: text.replaceAll('\n', '  \n') })
    }
    return blocks
  }

  const text = joinBlocks(readBlocks(body, open(main)))
  const edges = office.relations(main).filter(({ type }) => type === 'header' || type === 'footer')
  const lines = edges.flatMap(({ type, target }) => {
    const from = office.has(target) && open(target)
    const content = from ? inOneLine(readBlocks(from.root, from), ' ') : ''
    return /\p{L}/u.test(content) ? [`<!-- ${type === 'header' ? 'Header' : 'Footer'}: ${content} -->`] : []
  })
  const below = notes.map((note, index) => `[^${index + 1}]: ${note}`)
  return [text, below.join('\n'), [...new Set(lines)].join('\n')].filter(Boolean).join('\n\n')
}

const inOneLine = (blocks, end) => blocks.map(({ text }) => text.trim().replace(/\s*\n\s*/g, end)).join(end)

/** Lines of a list and of code follow each other; everything else has an empty line between. */
function joinBlocks(blocks) {
  const goesOn = (index) =>
    ['list', 'code'].includes(blocks[index]?.kind) && blocks[index + 1]?.kind === blocks[index].kind
  return blocks
    .map(({ kind, text }, index) => {
      const start = kind === 'code' && !goesOn(index - 1) ? '```\n' : ''
      const end = kind === 'code' && !goesOn(index) ? '\n```' : ''
      return `${start}${text}${end}${goesOn(index) ? '\n' : '\n\n'}`
    })
    .join('')
    .trimEnd()
}

/** A field begins with its code, from which a link takes its address. */
function followField(fields, type) {
  if (type === 'begin') fields.push({ code: [], isShown: false })
  else if (type === 'end') fields.pop()
  else if (fields.length) {
    const field = fields.at(-1)
    field.isShown = true
    field.link = /^\s*HYPERLINK\s+"([^"]+)"/.exec(field.code.join(''))?.[1]
  }
}

/** Marks hold only when no blank stands inside of them. */
function writePiece({ text, marks, link }) {
  const [, before, inner, after] = /^(\s*)([\s\S]*?)(\s*)$/.exec(text)
  if (!inner) return text
  const linked = link && link !== inner ? `[${inner}](${link})` : inner
  const closing = (marks.match(/\*\*|\*|~~/g) ?? []).toReversed().join('')
  return before + marks + linked + closing + after
}
