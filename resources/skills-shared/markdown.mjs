/**
 * Markdown as blocks. Texts are lists of pieces: `{ text, bold, italic, strike, code, link }`, `{ picture, alt }`,
 * `{ isBreak: true }`, or `{ text, number, note }` for the mark of a footnote with what that says.
 */
const FENCE = /^ {0,3}(```+|~~~+)\s*([^`\s]*)/
const HEADING = /^ {0,3}(#{1,6})\s+(.*?)(?:\s+#+)?\s*$/
/**
 * "* * *" also fits ITEM, so `parseBlocks` has to test for a rule before it tests for a list.
 */
const RULE = /^ {0,3}(?:(?:\*\s*){3,}|(?:-\s*){3,}|(?:_\s*){3,})$/
const ITEM = /^(\s*)([-*+]|\d{1,9}[.)])(?:\s+(.*)|$)/
const QUOTE = /^ {0,3}>\s?/
const PAGE = /^\s*(?:<!--\s*page ?break\s*-->|\\(?:newpage|pagebreak))\s*$/i
/**
 * A plain "---" fits as well, which is why `isTable` also wants a "|" in the line above.
 */
const COLUMNS = /^\s*\|?\s*:?-+:?\s*(?:\|\s*:?-+:?\s*)*\|?\s*$/
const NOTE = /^ {0,3}\[\^([^\]\s]+)\]:\s*(.*)/

/**
 * The patterns count blanks and lines, so tabs and line ends are made uniform first. Footnotes are
 * joined last, since a mark mostly stands before the text it names.
 */
export function parseMarkdown(text) {
  const blocks = parseBlocks(
    text
      .replace(/^\uFEFF/, '')
      .replace(/\r\n?/g, '\n')
      .replace(/\t/g, '    ')
      .split('\n'),
  )
  joinNotes(blocks)
  return blocks
}

/**
 * Each mark takes the next footnote of its name, since chapters may count their own. Footnotes that no mark names stay in
 * the text.
 */
function joinNotes(blocks) {
  // Walks in reading order. `place` is the number of marks read before a footnote, and `siblings`
  // is the list it is later removed from. Marks inside a footnote are not collected.
  const [marks, notes] = [[], []]
  const collect = (found, siblings) => {
    if (Array.isArray(found)) for (const each of found) collect(each, found)
    else if (found?.mark) marks.push(found)
    else if (found?.noteOf) notes.push({ block: found, siblings, place: marks.length })
    else for (const part of ['content', 'blocks', 'rows', 'items']) if (found[part]) collect(found[part])
  }
  collect(blocks)
  let count = 0
  for (const [place, piece] of marks.entries()) {
    const own = notes.filter(({ block }) => block.noteOf === piece.mark)
    // Takes the first footnote of that name behind the mark, else the last one. If two chapters
    // each have a mark and a footnote "1", the footnotes have the places 1 and 2: mark 0 takes the
    // first, mark 1 the second.
    const note = own.find((each) => each.place > place) ?? own.at(-1)
    if (!note) continue
    // The number is given at the first mark, so further marks of the same footnote share it and
    // numbers follow the order of the marks.
    note.number ??= ++count
    const raised = [...String(note.number)].map((digit) => '⁰¹²³⁴⁵⁶⁷⁸⁹'[digit]).join('')
    // The first piece is the "[^name]: " that `parseBlocks` put in front, which the note itself
    // does not need.
    Object.assign(piece, { text: raised, number: note.number, note: note.block.content.slice(1) })
  }
  // The index is looked up anew for each footnote, since every removal moves those behind it.
  for (const { number, block, siblings } of notes) if (number) siblings.splice(siblings.indexOf(block), 1)
}

const isTable = (lines, place) =>
  lines[place].includes('|') && (lines[place + 1] ?? '').includes('-') && COLUMNS.test(lines[place + 1])

/**
 * The first test that fits decides, so their order matters. Each branch has to move `place`
 * forward, or the loop would not end. Quotes and list items come back here with their marks taken
 * off.
 */
function parseBlocks(lines) {
  const blocks = []
  let place = 0
  while (place < lines.length) {
    const line = lines[place]
    const [fence, heading] = [line.match(FENCE), line.match(HEADING)]
    if (!line.trim()) place += 1
    else if (PAGE.test(line)) {
      blocks.push({ type: 'pageBreak' })
      place += 1
    } else if (line.trimStart().startsWith('<!--')) {
      // Page breaks can be written as comments too, so they are tested before this. A comment that
      // is not closed runs to the end.
      while (place < lines.length && !lines[place].includes('-->')) place += 1
      place += 1
    } else if (fence) {
      // The end has to begin with the whole opening mark, so a block opened with four backticks
      // can hold lines with three. Without an end, the code runs to the last line.
      const end = lines.findIndex((other, index) => index > place && other.trimStart().startsWith(fence[1]))
      const stop = end < 0 ? lines.length : end
      blocks.push({ type: 'code', language: fence[2], lines: lines.slice(place + 1, stop) })
      place = stop + 1
    } else if (heading) {
      blocks.push({ type: 'heading', level: heading[1].length, content: parseInline(heading[2]) })
      place += 1
    } else if (RULE.test(line)) {
      blocks.push({ type: 'rule' })
      place += 1
    } else if (isTable(lines, place)) {
      // The line of dashes sets the number of columns: missing cells in a row become empty, and
      // surplus ones are left out.
      const sides = splitRow(lines[place + 1]).map((cell) => sideOf(cell))
      const rows = [lines[place]]
      place += 2
      while (lines[place]?.trim() && lines[place].includes('|')) rows.push(lines[place++])
      const cells = rows.map((row) => sides.map((_, column) => parseInline(splitRow(row)[column] ?? '')))
      blocks.push({ type: 'table', sides, rows: cells })
    } else if (QUOTE.test(line)) {
      const inner = []
      // A line without ">" still belongs to the quote as long as it is not empty and starts no
      // block of its own.
      while (lines[place]?.trim() && (QUOTE.test(lines[place]) || !startsBlock(lines, place)))
        inner.push(lines[place++].replace(QUOTE, ''))
      blocks.push({ type: 'quote', blocks: parseBlocks(inner) })
    } else if (ITEM.test(line)) {
      const [list, next] = parseList(lines, place)
      const inner = list.items.flat()
      // Sources are often written as a list of footnotes. The footnotes replace that list, of which only the dots would
      // stay.
      blocks.push(...(inner.length && inner.every(({ noteOf }) => noteOf) ? inner : [list]))
      place = next
    } else {
      const [, noteOf, text = line] = line.match(NOTE) ?? []
      const texts = [text]
      place += 1
      // A further paragraph of a footnote is indented below it.
      const goesOn = () =>
        lines[place]?.trim() ? !startsBlock(lines, place) : noteOf && /^ {4}\S/.test(lines[place + 1] ?? '')
      // An empty line that is taken along becomes a break in `joinLines`, which separates the
      // paragraphs of a footnote.
      while (goesOn()) texts.push(lines[place++])
      const content = parseInline(joinLines(texts))
      // Keeps the name readable for footnotes that no mark names. `joinNotes` relies on this being
      // the first piece.
      if (noteOf) content.unshift({ text: `[^${noteOf}]: ` })
      blocks.push({ type: 'paragraph', content, noteOf })
    }
  }
  return blocks
}

/**
 * Tells whether a line ends the paragraph above it. Of numbered items only those with 1 do, so a
 * wrapped line that begins with "2024. " stays text.
 */
const startsBlock = (lines, place) =>
  [FENCE, HEADING, RULE, QUOTE, PAGE, NOTE].some((mark) => mark.test(lines[place])) ||
  /^\s*(?:[-*+]|1[.)])\s+\S/.test(lines[place]) ||
  isTable(lines, place)

/**
 * Expects an item at `start`. Answers the list and the first line that was not used. An item of
 * the other kind, numbered or not, ends the list, as does a different indent, except for one blank
 * more.
 */
function parseList(lines, start) {
  const [, indent, mark] = lines[start].match(ITEM)
  const isOrdered = /\d/.test(mark)
  const items = []
  let place = start
  while (place < lines.length) {
    const item = lines[place].match(ITEM)
    if (
      !item ||
      item[1].length > indent.length + 1 ||
      item[1].length < indent.length ||
      /\d/.test(item[2]) !== isOrdered
    )
      break
    // Where the text of the item begins, with one blank behind the mark: 2 for "- a", 4 for "10.
    // a". Two blanks more than the list has are also enough for a line to belong to the item.
    const width = item[1].length + item[2].length + 1
    const inner = [(item[3] ?? '').replace(/^\[ \] /, '☐ ').replace(/^\[x\] /i, '☑ ')]
    place += 1
    while (place < lines.length) {
      const line = lines[place]
      const depth = line.length - line.trimStart().length
      if (!line.trim()) {
        // An empty line ends the item unless what follows is still indented below it.
        const next = lines.slice(place).find((other) => other.trim())
        if (!next || next.length - next.trimStart().length < Math.min(width, indent.length + 2)) break
        inner.push('')
      } else if (depth >= Math.min(width, indent.length + 2)) inner.push(line.slice(Math.min(depth, width)))
      else if (startsBlock(lines, place) || ITEM.test(line) || inner.at(-1) === '') break
      else inner.push(line.trimStart())
      place += 1
    }
    // The indent has been cut off, so lists below this one are read as ordinary blocks.
    items.push(parseBlocks(inner))
    let next = place
    while (next < lines.length && !lines[next].trim()) next += 1
    // Empty lines are passed over only if another item follows. Otherwise `place` stays, and the
    // caller goes on from there.
    if (ITEM.test(lines[next] ?? '') && !RULE.test(lines[next])) place = next
  }
  return [{ type: 'list', isOrdered, start: isOrdered ? Number.parseInt(mark, 10) : 1, items }, place]
}

/**
 * A bar behind a backslash does not divide cells: "| a \| b | c |" gives "a | b" and "c".
 */
const splitRow = (line) =>
  line
    .trim()
    .replace(/^\||(?<!\\)\|$/g, '')
    .split(/(?<!\\)\|/)
    .map((cell) => cell.trim().replaceAll('\\|', '|'))

const sideOf = (cell) => (cell.endsWith(':') ? (cell.startsWith(':') ? 'center' : 'right') : 'left')

/** Lines of one paragraph flow; Chinese and Japanese ones without a blank between them. */
const joinLines = (lines) =>
  lines
    .map((line, index) => (index ? line.trimStart() : line))
    .join('\n')
    .replace(/(?: {2,}|\\|\n)\n/g, '<br>')
    // A backslash ends a line of an address. The one behind the last line, which many people write, is left out.
    .replace(/(<br>.*)\\$/, '$1')
    .replace(/([\u3000-\u9fff\uff00-\uffef])\n(?=[\u3000-\u9fff\uff00-\uffef])/g, '$1')
    .replace(/\n/g, ' ')
    .trimEnd()

/**
 * Where several patterns fit at the same place, the first one wins, so "***" stands before "**"
 * and "**" before "*". Without the flag "g", `match` gives the groups and the index that
 * `parseInline` needs.
 */
const INLINE = new RegExp(
  [
    /\\(?<escaped>[!-/:-@[-`{-~])/,
    /(?<ticks>`+)(?<code>.+?)\k<ticks>(?!`)/,
    /\[\^(?<note>[^\]\s]+)\]/,
    /!\[(?<alt>[^\]]*)\]\((?<picture><[^>]+>|(?:[^()]|\([^()]*\))+?)(?:\s+"[^"]*")?\)/,
    /\[(?<label>(?:[^[\]]|\[[^\]]*\])+)\]\((?<link><[^>]+>|(?:[^()\s]|\([^()]*\))+)(?:\s+"[^"]*")?\)/,
    /<(?<address>https?:[^>\s]+|[^@>\s]+@[^>\s]+)>/,
    /(?<bare>https?:\/\/[^\s<>"'）】，。]+[^\s<>"'.,;:!?)）】，。])/,
    /<(?<br>br)\s*\/?>/,
    /&(?<sign>amp|lt|gt|quot|nbsp);/,
    /(?<both>\*\*\*)(?=\S)(?<strongEmphasis>.+?)(?<=\S)\*\*\*/,
    /(?<strongMark>\*\*|(?<!\w)__)(?=\S)(?<strong>.+?)(?<=\S)\k<strongMark>(?!\*)/,
    /~~(?=\S)(?<strike>.+?)(?<=\S)~~/,
    /(?<mark>\*|(?<!\w)_)(?=[^\s*_])(?<emphasis>.+?)(?<=\S)\k<mark>(?![\w*])/,
  ]
    .map(({ source }) => source)
    .join('|'),
  's',
)

const SIGNS = { amp: '&', lt: '<', gt: '>', quot: '"', nbsp: '\u00a0' }
const bare = (address) => address.replace(/^<|>$/g, '').trim()

/**
 * `format` is handed inwards and grows there: "**a [b](x)**" gives a bold "a " and a "b" that is
 * bold and has the link. Every match takes at least one character, so the rest gets shorter and
 * the loop ends.
 */
function parseInline(text, format = {}) {
  const pieces = []
  let rest = text
  for (let found = rest.match(INLINE); found; found = rest.match(INLINE)) {
    if (found.index) pieces.push({ text: rest.slice(0, found.index), ...format })
    pieces.push(...readPiece(found.groups, format))
    rest = rest.slice(found.index + found[0].length)
  }
  return rest ? [...pieces, { text: rest, ...format }] : pieces
}

function readPiece(part, format) {
  if (part.escaped) return [{ text: part.escaped, ...format }]
  if (part.code !== undefined) return [{ text: part.code.trim() || part.code, ...format, code: true }]
  // `joinNotes` finds the piece by `mark` and replaces its text. Without a footnote of that name
  // it stays as written.
  if (part.note) return [{ text: `[^${part.note}]`, ...format, mark: part.note }]
  if (part.picture) return [{ picture: bare(part.picture), alt: part.alt }]
  if (part.link) return parseInline(part.label, { ...format, link: bare(part.link) })
  if (part.address) {
    const link = part.address.includes(':') ? part.address : `mailto:${part.address}`
    return [{ text: part.address, ...format, link }]
  }
  // An address inside the label of a link keeps the target of that link.
  if (part.bare) return [{ text: part.bare, ...format, link: format.link ?? part.bare }]
  if (part.sign) return [{ text: SIGNS[part.sign], ...format }]
  if (part.br) return [{ isBreak: true }]
  if (part.strongEmphasis) return parseInline(part.strongEmphasis, { ...format, bold: true, italic: true })
  if (part.strong) return parseInline(part.strong, { ...format, bold: true })
  if (part.strike) return parseInline(part.strike, { ...format, strike: true })
  // What is left is emphasis, so a new pattern in INLINE needs its own line above.
  return parseInline(part.emphasis, { ...format, italic: true })
}

/** The marks of the footnotes that stand anywhere in blocks or pieces, each number once. */
export function findNotes(found) {
  const marks = new Map()
  const collect = (each) => {
    if (each?.note) marks.set(each.number, each)
    else if (typeof each === 'object' && each) Object.values(each).forEach(collect)
  }
  collect(found)
  return [...marks.values()]
}

/** Whether a cell holds a figure such as "24.66 €", which must stay in one line. */
export const isFigure = (cell) => /^[^\p{L}]{0,3}\d[\d\s.,'-]*\s?\S{0,4}$/u.test(plainText(cell))

/**
 * A picture gives its description, and a break gives a blank so that the words around it stay
 * apart.
 */
export const plainText = (pieces) => pieces.map(({ text, alt }) => text ?? alt ?? ' ').join('')
