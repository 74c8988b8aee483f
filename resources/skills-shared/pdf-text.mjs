/** The text of a page, in the order in which it was written, or line by line from the top. */
import { nameOf } from './pdf-file.mjs'
import { readFont } from './pdf-fonts.mjs'
import { Reader, readWords, Stream, Word } from './pdf-syntax.mjs'

const multiply = ([a, b, c, d, e, f], [g, h, i, j, k, l]) => [
  a * g + b * i,
  a * h + b * j,
  c * g + d * i,
  c * h + d * j,
  e * g + f * i + k,
  e * h + f * j + l,
]
const START = [1, 0, 0, 1, 0, 0]

/** The texts that are printed on a page, each with its place. */
export function readPieces(pdf, page) {
  const { get, unpack } = pdf
  const contents = [get(page.dict.get('Contents'))]
    .flat()
    .map(get)
    .filter((part) => part instanceof Stream)
  const bytes = Buffer.concat(
    contents.flatMap((part) => [unpack(part) ?? Buffer.alloc(0), Buffer.from('\n')]),
  )
  const pieces = []
  run(pdf, bytes, get(page.dict.get('Resources')) ?? new Map(), START, pieces, 0)
  return pieces
}

export function readPageText(pdf, page, { isSorted = false } = {}) {
  const { get } = pdf
  const pieces = readPieces(pdf, page)
  const own = pieces.length
  for (const note of get(page.dict.get('Annots')) ?? []) readAnnotation(pdf, get(note), pieces)
  // A page that is shown turned has its lines across the paper, so its texts are turned as well.
  const turned = (((get(page.dict.get('Rotate')) ?? 0) % 360) + 360) % 360
  const turn = { 90: [0, -1, 1, 0, 0, 0], 180: [-1, 0, 0, -1, 0, 0], 270: [0, 1, -1, 0, 0, 0] }[turned]
  return join(
    turn ? pieces.map((piece) => ({ ...piece, matrix: multiply(piece.matrix, turn) })) : pieces,
    // Texts that were filled in come last, and have to be sorted to stand beside the words that ask for them.
    isSorted || pieces.length > own,
  )
}

const HIDDEN = 2
const UNSEEN = ['Link', 'Popup', 'PrinterMark', 'TrapNet', 'Screen', 'Sound', 'Movie']

/** Texts that were filled into a form, or typed onto the page, are annotations: they lie over it. */
function readAnnotation(pdf, note, pieces) {
  const { get, unpack } = pdf
  if (!(note instanceof Map) || get(note.get('F')) & HIDDEN) return
  if (UNSEEN.includes(nameOf(get(note.get('Subtype'))))) return
  const rect = get(note.get('Rect'))?.map(get)
  if (rect?.length !== 4) return
  const [left, bottom] = [Math.min(rect[0], rect[2]), Math.min(rect[1], rect[3])]
  const looks = get(get(note.get('AP'))?.get('N'))
  const look = looks instanceof Map ? get(looks.get(nameOf(get(note.get('AS'))))) : looks
  const before = pieces.length
  if (look instanceof Stream) {
    const matrix = (get(look.dict.get('Matrix')) ?? START).map(get)
    const box = (get(look.dict.get('BBox')) ?? [0, 0, 0, 0]).map(get)
    const [x, y] = [box[0] * matrix[0] + matrix[4], box[1] * matrix[3] + matrix[5]]
    const place = multiply(matrix, [1, 0, 0, 1, left - x, bottom - y])
    run(pdf, unpack(look) ?? Buffer.alloc(0), get(look.dict.get('Resources')) ?? new Map(), place, pieces, 1)
  }
  if (pieces.length > before) return
  // Some programs store only what was typed into a field, and leave it to the reader to draw it.
  const parent = get(note.get('Parent'))
  const typed = get(note.get('V')) ?? get(parent?.get?.('V')) ?? get(note.get('Contents'))
  const text = typed && !nameOf(typed) ? readWords(typed) : ''
  const height = Math.min(Math.abs(rect[3] - rect[1]), 12)
  const matrix = [height, 0, 0, height, left, bottom + height * 0.25]
  if (text) pieces.push({ text, matrix, end: multiply([1, 0, 0, 1, text.length * 0.5, 0], matrix) })
}

function run(pdf, bytes, resources, base, pieces, depth) {
  const { get, unpack } = pdf
  const reader = new Reader(bytes)
  const fonts = new Map()
  const fontOf = (name) => {
    const font = get(get(resources.get('Font'))?.get(name))
    pdf.fonts ??= new Map()
    if (font instanceof Map && !pdf.fonts.has(font)) pdf.fonts.set(font, readFont(pdf, font))
    return pdf.fonts.get(font)
  }
  let state = { matrix: base, font: undefined, size: 12, letters: 0, words: 0, scale: 1, leading: 0, rise: 0 }
  const saved = []
  let [line, text] = [START, START]
  let args = []
  const moveTo = (x, y) => {
    line = multiply([1, 0, 0, 1, x, y], line)
    text = line
  }
  const show = (content) => {
    if (!Buffer.isBuffer(content) || !state.font) return
    const matrix = multiply(
      [state.size * state.scale, 0, 0, state.size, 0, state.rise],
      multiply(text, state.matrix),
    )
    let [letters, width] = ['', 0]
    for (const code of state.font(content)) {
      letters += code.text
      width +=
        ((code.width / 1000) * state.size + state.letters + (code.isSpace ? state.words : 0)) * state.scale
    }
    text = multiply([1, 0, 0, 1, width, 0], text)
    if (letters) pieces.push({ text: letters, matrix, end: multiply(text, state.matrix) })
    else if (content.length) pdf.hasStrangeFont = true
  }
  const OPERATORS = {
    q: () => saved.push(state),
    Q: () => {
      state = saved.pop() ?? state
    },
    cm: () => {
      state = { ...state, matrix: multiply(args, state.matrix) }
    },
    BT: () => {
      line = START
      text = START
    },
    Tf: () => {
      const name = nameOf(args[0])
      if (!fonts.has(name)) fonts.set(name, fontOf(name))
      state = { ...state, font: fonts.get(name), size: args[1] }
    },
    Tc: () => {
      state = { ...state, letters: args[0] }
    },
    Tw: () => {
      state = { ...state, words: args[0] }
    },
    Tz: () => {
      state = { ...state, scale: args[0] / 100 }
    },
    TL: () => {
      state = { ...state, leading: args[0] }
    },
    Ts: () => {
      state = { ...state, rise: args[0] }
    },
    Td: () => moveTo(args[0], args[1]),
    TD: () => {
      state = { ...state, leading: -args[1] }
      moveTo(args[0], args[1])
    },
    Tm: () => {
      line = args.slice(0, 6)
      text = line
    },
    'T*': () => moveTo(0, -state.leading),
    Tj: () => show(args[0]),
    "'": () => {
      moveTo(0, -state.leading)
      show(args[0])
    },
    '"': () => {
      state = { ...state, words: args[0], letters: args[1] }
      moveTo(0, -state.leading)
      show(args[2])
    },
    TJ: () => {
      for (const item of args[0] ?? []) {
        if (typeof item === 'number')
          text = multiply([1, 0, 0, 1, (-item / 1000) * state.size * state.scale, 0], text)
        else show(item)
      }
    },
    Do: () => {
      const form = get(get(resources.get('XObject'))?.get(nameOf(args[0])))
      if (!(form instanceof Stream) || nameOf(get(form.dict.get('Subtype'))) !== 'Form' || depth > 8) return
      const own = (get(form.dict.get('Matrix')) ?? START).map(get)
      const inner = get(form.dict.get('Resources')) ?? resources
      run(pdf, unpack(form) ?? Buffer.alloc(0), inner, multiply(own, state.matrix), pieces, depth + 1)
    },
    // The bytes of a picture within the page are skipped, since they may look like commands.
    ID: () => {
      const end = /[\s\0]EI(?=[\s\0]|$)/.exec(bytes.toString('latin1', reader.place))
      reader.place = end ? reader.place + end.index + 3 : bytes.length
    },
  }
  for (let item = reader.next(); item !== undefined; item = reader.next()) {
    if (!(item instanceof Word)) args.push(item)
    else {
      const isComplete = !['cm', 'Tm'].includes(item.value) || args.length >= 6
      if (Object.hasOwn(OPERATORS, item.value) && isComplete) OPERATORS[item.value]()
      args = []
    }
    if (args.length > 10_000) args = []
  }
}

/**
 * Letters that are only another form of usual ones, such as "ﬁ", and are replaced by these. Others mean something: "m²" is
 * not "m2".
 */
const OTHER_FORMS = /[\u2e80-\u2fdf\uf900-\ufdff\ufe70-\ufefc\u00a0\u2000-\u200a\u202f\u3000]/g

/**
 * Joins the pieces of a page's text. A gap between two becomes a blank, a wide gap a new column, another height a new line.
 */
function join(pieces, isSorted) {
  const placed = pieces.map(({ text, matrix, end }) => {
    const size = Math.hypot(matrix[2], matrix[3]) || 1
    const angle = Math.atan2(matrix[1], matrix[0])
    const [cos, sin] = [Math.cos(-angle), Math.sin(-angle)]
    const along = (x, y) => x * cos - y * sin
    const across = (x, y) => x * sin + y * cos
    return {
      text,
      size,
      x: along(matrix[4], matrix[5]),
      y: across(matrix[4], matrix[5]),
      end: along(end[4], end[5]),
      angle: Math.round(angle * 100),
    }
  })
  const ordered = isSorted ? sortLines(placed) : placed
  let [result, last] = ['', undefined]
  for (const piece of ordered) {
    if (last) {
      const isSame =
        last.angle === piece.angle && Math.abs(last.y - piece.y) < Math.max(last.size, piece.size) * 0.45
      const gap = piece.x - last.end
      if (!isSame || gap < -last.size * 2)
        result += isSame || Math.abs(last.y - piece.y) < last.size * 1.9 ? '\n' : '\n\n'
      else if (gap > piece.size * 1.4) result += '   '
      else if (gap > piece.size * 0.16 && !/\s$/.test(result) && !piece.text.startsWith(' ')) result += ' '
    }
    result += piece.text
    last = piece
  }
  return result
    .replace(/.*[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufeff].*/g, readFromRight)
    .replace(OTHER_FORMS, (sign) => sign.normalize('NFKC'))
    .normalize('NFC')
    .replace(/[^\S\n]+$/gm, '')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}

const FROM_RIGHT = '[\\u0590-\\u08ff\\ufb1d-\\ufdff\\ufe70-\\ufeff]'
const FROM_LEFT = `(?!${FROM_RIGHT})[\\p{L}\\p{N}]`
const RIGHT_WORDS = new RegExp(`${FROM_RIGHT}+`, 'g')
const RIGHT_RUN = new RegExp(`${FROM_RIGHT}(?:(?:${FROM_RIGHT}|[\\s\\p{N}.,:'-])*${FROM_RIGHT})?`, 'gu')
const LEFT_RUN = new RegExp(`${FROM_LEFT}(?:(?:${FROM_LEFT}|[.,:/@' -])*${FROM_LEFT})?`, 'gu')
const MIRRORED = {
  '(': ')',
  ')': '(',
  '[': ']',
  ']': '[',
  '{': '}',
  '}': '{',
  '<': '>',
  '>': '<',
  '«': '»',
  '»': '«',
}
const turnAround = (text) => [...text].reverse().join('')

/**
 * A page has its letters from left to right. Hebrew and Arabic are read the other way, but for the numbers and the foreign
 * words within them.
 */
function readFromRight(line) {
  const turn = (text) =>
    turnAround(text)
      .replace(/[()[\]{}<>«»]/g, (sign) => MIRRORED[sign])
      .replace(LEFT_RUN, turnAround)
  const own = line.match(RIGHT_WORDS).length
  return own >= line.match(/[\p{L}.]+/gu).length - own ? turn(line) : line.replace(RIGHT_RUN, turn)
}

function sortLines(pieces) {
  const lines = []
  for (const piece of pieces.toSorted((one, other) => other.y - one.y)) {
    const line = lines.at(-1)
    if (line && Math.abs(line.y - piece.y) < Math.min(line.size, piece.size) * 0.45) line.pieces.push(piece)
    else lines.push({ y: piece.y, size: piece.size, pieces: [piece] })
  }
  return lines.flatMap((line) => line.pieces.toSorted((one, other) => one.x - other.x))
}
