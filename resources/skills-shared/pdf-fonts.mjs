/** Finds out which letters the codes in a page's text stand for, and how wide they are. */
import { nameOf } from './pdf-file.mjs'
import { Name, Reader, Stream, Word } from './pdf-syntax.mjs'

/**
 * Combining marks by the ending of a glyph's name. toLetter sets one behind the base letter and
 * joins the two, so `eacute` becomes é.
 */
const MARKS = {
  acute: '\u0301',
  grave: '\u0300',
  circumflex: '\u0302',
  dieresis: '\u0308',
  tilde: '\u0303',
  ring: '\u030a',
  cedilla: '\u0327',
  caron: '\u030c',
  ogonek: '\u0328',
  breve: '\u0306',
  dotaccent: '\u0307',
  hungarumlaut: '\u030b',
  macron: '\u0304',
}
/**
 * Entries are a name, a space and the letters. A bar separates entries only where a name and a
 * space follow, so the bar sign can be an entry itself.
 */
const SIGNS = `space \u0020|exclam !|quotedbl "|numbersign #|dollar $|percent %|ampersand &|quotesingle '|parenleft (|parenright )|asterisk *|plus +|comma ,|hyphen -|period .|slash /|zero 0|one 1|two 2|three 3|four 4|five 5|six 6|seven 7|eight 8|nine 9|colon :|semicolon ;|less <|equal =|greater >|question ?|at @|bracketleft [|backslash \\|bracketright ]|asciicircum ^|underscore _|grave \`|braceleft {|bar \u007c|braceright }|asciitilde ~|quoteright ’|quoteleft ‘|quotedblleft “|quotedblright ”|quotesinglbase ‚|quotedblbase „|guillemotleft «|guillemotright »|guilsinglleft ‹|guilsinglright ›|endash –|emdash —|bullet •|ellipsis …|dagger †|daggerdbl ‡|section §|paragraph ¶|degree °|trademark ™|registered ®|copyright ©|Euro €|sterling £|yen ¥|cent ¢|currency ¤|florin ƒ|fi fi|fl fl|ff ff|ffi ffi|ffl ffl|germandbls ß|ae æ|AE Æ|oe œ|OE Œ|oslash ø|Oslash Ø|lslash ł|Lslash Ł|eth ð|Eth Ð|thorn þ|Thorn Þ|dotlessi ı|exclamdown ¡|questiondown ¿|onehalf ½|onequarter ¼|threequarters ¾|onesuperior ¹|twosuperior ²|threesuperior ³|multiply ×|divide ÷|plusminus ±|minus −|periodcentered ·|fraction ⁄|perthousand ‰|mu µ|logicalnot ¬|nbspace \u00a0|ordfeminine ª|ordmasculine º|infinity ∞|lessequal ≤|greaterequal ≥|notequal ≠|approxequal ≈|summation ∑|alpha α|beta β|gamma γ|delta δ|epsilon ε|lambda λ|pi π|sigma σ|omega ω|Omega Ω|Delta Δ|arrowright →|checkmark ✓|a20 ✔`
const GLYPHS = new Map(
  SIGNS.split(/\|(?=\w+ )/).map((entry) => {
    // Only the first space divides an entry, which lets the sign for `space` be a space.
    const space = entry.indexOf(' ')
    return [entry.slice(0, space), entry.slice(space + 1)]
  }),
)

/**
 * Tries the table, then a single letter, then a code in the name, then a letter with an accent. An
 * ending after a dot is dropped first, so `a.alt` reads as a. Unknown names give undefined, and
 * the caller decides what to keep.
 */
function toLetter(glyph) {
  const plain = glyph.replace(/\..*$/, '')
  if (GLYPHS.has(plain)) return GLYPHS.get(plain)
  if (plain.length === 1) return plain
  // After `uni` four digits count, after `u` up to six: `uni00410042` gives A alone, `u1F600` the
  // whole code.
  const code = /^(?:uni|u)([\dA-F]{4,6})/.exec(plain)
  if (code)
    return String.fromCodePoint(Number.parseInt(code[1].slice(0, plain.startsWith('uni') ? 4 : 6), 16))
  const accented = /^([A-Za-z])([a-z]+)$/.exec(plain)
  return accented && MARKS[accented[2]] ? (accented[1] + MARKS[accented[2]]).normalize('NFC') : undefined
}

/**
 * Decodes each byte on its own, which suits encodings of one byte per letter. Control codes stay
 * undefined and later give an empty text.
 */
const decodeAll = (encoding) =>
  Array.from({ length: 256 }, (_, code) =>
    code < 32 ? undefined : new TextDecoder(encoding).decode(Buffer.from([code])),
  )
const TABLES = { WinAnsiEncoding: 'windows-1252', MacRomanEncoding: 'macintosh' }
/** Letters of the "standard" encoding, which holds for fonts that name no other. */
const STANDARD = {
  39: '’',
  96: '‘',
  161: '¡',
  162: '¢',
  163: '£',
  164: '⁄',
  165: '¥',
  166: 'ƒ',
  167: '§',
  168: '¤',
  169: "'",
  170: '“',
  171: '«',
  172: '‹',
  173: '›',
  174: 'fi',
  175: 'fl',
  177: '–',
  178: '†',
  179: '‡',
  180: '·',
  182: '¶',
  183: '•',
  184: '‚',
  185: '„',
  186: '”',
  187: '»',
  188: '…',
  189: '‰',
  191: '¿',
  208: '—',
  225: 'Æ',
  232: 'Ł',
  233: 'Ø',
  234: 'Œ',
  241: 'æ',
  245: 'ı',
  248: 'ł',
  249: 'ø',
  250: 'œ',
  251: 'ß',
}

/** Encodings of Chinese, Japanese and Korean texts that a file only names. */
const NAMED = [
  [/^Uni\w+-(?:UCS2|UTF16)/, 'utf-16be'],
  [/^(?:GBK|GB-|GBpc|GBT)/, 'gb18030'],
  [/^(?:ETen|B5pc|HKscs|ETenms)/, 'big5'],
  [/RKSJ/, 'shift_jis'],
  [/^KSC/, 'euc-kr'],
  [/^EUC-/, 'euc-jp'],
]

/** Answers a function from the bytes of a text to `{ text, width, isSpace }` for each code, widths in thousandths. */
export function readFont({ get, unpack }, font) {
  const isWide = nameOf(get(font.get('Subtype'))) === 'Type0'
  const unicode = get(font.get('ToUnicode'))
  // The font's own map from codes to letters goes before every other source in both readers, as
  // encodings alone may tell only which shapes are drawn.
  const map = unicode instanceof Stream ? readMap(unpack(unicode) ?? Buffer.alloc(0)) : undefined
  return isWide ? readWide({ get, unpack }, font, map) : readNarrow({ get }, font, map)
}

/**
 * The table is built in layers, and later ones win: the base encoding, the standard letters if no
 * base is known and the font is not TrueType, then Differences. ToUnicode is asked before the
 * table for each code.
 */
function readNarrow({ get }, font, map) {
  const encoding = get(font.get('Encoding'))
  const base =
    nameOf(encoding) ?? nameOf(encoding instanceof Map ? get(encoding.get('BaseEncoding')) : undefined)
  const descriptor = get(font.get('FontDescriptor'))
  const isTrueType = nameOf(get(font.get('Subtype'))) === 'TrueType'
  const table = decodeAll(TABLES[base] ?? (isTrueType ? 'windows-1252' : 'latin1'))
  if (!TABLES[base] && !isTrueType)
    for (const [code, letter] of Object.entries(STANDARD)) table[code] = letter
  if (encoding instanceof Map) {
    // A number in Differences sets the code, and each name after it takes the next one: `65 /B /C`
    // puts B at 65 and C at 66.
    let code = 0
    for (const item of get(encoding.get('Differences')) ?? []) {
      // The left side is evaluated first, so `code - 1` on the right is the slot being written. An
      // unknown glyph thus keeps the letter it had.
      if (item instanceof Name) table[code++] = toLetter(item.value) ?? table[code - 1]
      else code = get(item)
    }
  }
  const first = get(font.get('FirstChar')) ?? 0
  // A font whose letters are drawings has a scale of its own.
  const scale = Math.abs(get(get(font.get('FontMatrix'))?.[0]) ?? 0.001) * 1000 || 1
  // Widths are brought to thousandths: a matrix starting with 0.01 gives a scale of 10, and a
  // width of 50 becomes 500.
  const widths = (get(font.get('Widths')) ?? []).map((width) => get(width) * scale)
  const missing = (descriptor && get(descriptor.get('MissingWidth'))) || 500
  return (bytes) =>
    Array.from(bytes, (code) => ({
      text: map?.texts.get(code) ?? table[code] ?? '',
      width: widths[code - first] ?? missing,
      isSpace: code === 32,
    }))
}

function readWide({ get, unpack }, font, map) {
  const encoding = get(font.get('Encoding'))
  // Widths belong to the inner font, the first in the list of descendants; the outer one holds the
  // encoding.
  const inner = get(get(font.get('DescendantFonts'))?.[0]) ?? new Map()
  const widths = readWidths(get, get(inner.get('W')) ?? [])
  const usual = get(inner.get('DW')) ?? 1000
  const name = nameOf(encoding) ?? ''
  const known = NAMED.find(([pattern]) => pattern.test(name))?.[1]
  const decoder = known && new TextDecoder(known)
  const own = encoding instanceof Stream ? readMap(unpack(encoding) ?? Buffer.alloc(0)) : undefined
  // In the older East Asian encodings bytes below 128 stand alone and others come in pairs. UTF-16
  // is read in pairs throughout.
  const isMixed = known && known !== 'utf-16be'
  return (bytes) => {
    const found = []
    for (let place = 0; place < bytes.length; ) {
      // For encodings not in NAMED, an embedded map tells the length of a code; without one it is
      // two bytes.
      const length = isMixed ? (bytes[place] < 128 ? 1 : 2) : (own?.length ?? 2)
      const part = bytes.subarray(place, place + length)
      const code = part.reduce((sum, byte) => sum * 256 + byte, 0)
      const text = map?.texts.get(code) ?? decoder?.decode(part) ?? ''
      found.push({
        text,
        width: known ? (length === 1 ? 500 : usual) : (widths.get(code) ?? usual),
        isSpace: length === 1 && code === 32,
      })
      place += length
    }
    return found
  }
}

/**
 * The list mixes two forms: a first code with a list of widths, and a first and last code with one
 * width for all. `10 [500 600] 20 22 700` gives 500 for 10, 600 for 11 and 700 for 20 to 22.
 */
function readWidths(get, list) {
  const widths = new Map()
  for (let place = 0; place < list.length; ) {
    const [first, second] = [get(list[place]), get(list[place + 1])]
    if (Array.isArray(second)) {
      for (const [index, width] of second.entries()) widths.set(first + index, get(width))
      place += 2
    } else {
      // The cap keeps a damaged range from filling the map with billions of codes.
      for (let code = first; code <= Math.min(second, first + 65_535); code += 1)
        widths.set(code, get(list[place + 2]))
      place += 3
    }
  }
  return widths
}

/**
 * The highest byte comes first: bytes 1 and 2 make 258. Codes of different lengths can give the
 * same number.
 */
const toCode = (bytes) => bytes.reduce((sum, byte) => sum * 256 + byte, 0)
const toText = (bytes) => new TextDecoder('utf-16be').decode(bytes).replaceAll('\0', '')

/**
 * Values pile up until a keyword arrives, and every keyword empties the pile. At `endbfchar` or
 * `endbfrange` it therefore holds exactly what stood since the matching begin.
 */
function readMap(bytes) {
  const texts = new Map()
  const reader = new Reader(bytes)
  let items = []
  let length
  for (let item = reader.next(); item !== undefined; item = reader.next()) {
    if (!(item instanceof Word)) {
      items.push(item)
      continue
    }
    // The first bound of the code space shows how many bytes a code has: `<0000>` gives 2.
    if (item.value === 'endcodespacerange') length = items[0]?.length
    if (item.value === 'endbfchar') {
      for (let place = 0; place + 1 < items.length; place += 2)
        texts.set(toCode(items[place]), toText(items[place + 1]))
    }
    if (item.value === 'endbfrange') {
      for (let place = 0; place + 2 < items.length; place += 3) addRange(texts, items.slice(place, place + 3))
    }
    items = []
  }
  return { texts, length }
}

/**
 * A list as target holds one text per code. Otherwise the target counts up with the code: a range
 * from 16 to 18 with target 0041 gives A, B and C.
 */
function addRange(texts, [from, to, target]) {
  const [first, last] = [toCode(from), Math.min(toCode(to), toCode(from) + 65_535)]
  for (let code = first; code <= last; code += 1) {
    if (Array.isArray(target)) texts.set(code, toText(target[code - first] ?? Buffer.alloc(0)))
    else {
      // Works on a copy. Writing into the target itself would add the offsets of earlier codes
      // again and again.
      const bytes = Buffer.from(target)
      // Only the last two bytes count up. A shorter target has no room for them and is used as it
      // is.
      if (bytes.length >= 2)
        bytes.writeUInt16BE((bytes.readUInt16BE(bytes.length - 2) + code - first) & 0xffff, bytes.length - 2)
      texts.set(code, toText(bytes))
    }
  }
}
