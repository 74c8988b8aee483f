/**
 * What PDF files are made of. Names are `Name`, references `Ref`, streams `Stream`, dictionaries maps, texts buffers; the
 * rest is what it is in JavaScript.
 */
export class Name {
  constructor(value) {
    this.value = value
  }
}
export class Ref {
  /**
   * Lookups go by number alone; the generation is kept so that `write` can give the reference
   * back.
   */
  constructor(number, generation) {
    this.number = number
    this.generation = generation
  }
}
export class Stream {
  /**
   * `bytes` are still packed as the Filter entry says, but already decrypted when readPdf made the
   * stream.
   */
  constructor(dict, bytes) {
    this.dict = dict
    this.bytes = bytes
  }
}
/** A keyword of a content stream, or of the file's own structure. */
export class Word {
  constructor(value) {
    this.value = value
  }
}

/**
 * Past the end a byte is undefined, which is not blank, so loops that skip blanks stop there.
 */
const isBlank = (code) => code === 32 || (code >= 9 && code <= 13) || code === 0
const isDelimiter = (code) => '()<>[]{}/%'.includes(String.fromCharCode(code))
const ESCAPES = { n: 10, r: 13, t: 9, b: 8, f: 12 }

/** Reads one value after another from `bytes`; undefined at the end. */
export class Reader {
  /**
   * `place` is open to callers: after a dictionary they look there for the word `stream`.
   */
  constructor(bytes, place = 0) {
    this.bytes = bytes
    this.place = place
  }

  skipBlanks() {
    const { bytes } = this
    // Blanks and comments may alternate. A comment runs from % to the end of its line, and the
    // loop then looks for blanks again.
    for (;;) {
      while (isBlank(bytes[this.place])) this.place += 1
      if (bytes[this.place] !== 37) return
      while (this.place < bytes.length && bytes[this.place] !== 10 && bytes[this.place] !== 13)
        this.place += 1
    }
  }

  next() {
    this.skipBlanks()
    const { bytes } = this
    const code = bytes[this.place]
    // Undefined means the end and nothing else; the PDF value null comes back as null, and
    // callers' loops depend on the difference.
    if (code === undefined) return undefined
    if (code === 47) return this.readName()
    if (code === 40) return this.readText()
    // Must be asked before the single `<`, or a dictionary would be read as a hexadecimal text.
    if (code === 60 && bytes[this.place + 1] === 60) return this.readDict()
    if (code === 60) return this.readHex()
    if (code === 91) return this.readList()
    // Closing brackets come back as words, which is how readList and readDict notice their end.
    // Taking at least one byte also keeps stray brackets from stopping the reader.
    if (isDelimiter(code)) {
      const length = code === 62 && bytes[this.place + 1] === 62 ? 2 : 1
      this.place += length
      return new Word(length === 2 ? '>>' : String.fromCharCode(code))
    }
    const text = this.readPlain()
    if (/^[-+]?(?:\d+\.?\d*|\.\d+)$/.test(text)) return this.readNumber(text)
    // Malformed numbers such as "--5" stand in real files, and every program reads them.
    if (/^[-+.\d][-\d.]*$/.test(text)) return Number.parseFloat(text.replace(/^--/, '-')) || 0
    // `??` treats a null found in the table like a missing entry, so the text is compared again;
    // otherwise null would become a word.
    return { true: true, false: false, null: null }[text] ?? (text === 'null' ? null : new Word(text))
  }

  readPlain() {
    const start = this.place
    while (
      this.place < this.bytes.length &&
      !isBlank(this.bytes[this.place]) &&
      !isDelimiter(this.bytes[this.place])
    )
      this.place += 1
    return this.bytes.toString('latin1', start, this.place)
  }

  /** "12 0 R" is a single reference, and not two numbers and a word. */
  readNumber(text) {
    if (/^\d+$/.test(text)) {
      // After the R a blank, a delimiter or the end must follow, so `1 0 RG` stays two numbers and
      // an operator. If nothing matches, `place` does not move and the numbers are read singly.
      const after = /^[\s\0]+(\d+)[\s\0]+R(?![^\s\0()<>[\]{}/%])/.exec(
        this.bytes.toString('latin1', this.place, this.place + 24),
      )
      if (after) {
        this.place += after[0].length
        return new Ref(Number(text), Number(after[1]))
      }
    }
    return Number(text)
  }

  /**
   * `#` and two digits stand for one character: `/A#20B` is the name "A B".
   */
  readName() {
    this.place += 1
    return new Name(
      this.readPlain().replace(/#([\da-f]{2})/gi, (_, hex) => String.fromCharCode(Number.parseInt(hex, 16))),
    )
  }

  readHex() {
    // An unclosed text runs to the end of the bytes. An odd last digit is completed with 0, so
    // `<ABC>` gives the bytes AB and C0.
    const end = this.bytes.indexOf('>', this.place)
    const digits = this.bytes
      .toString('latin1', this.place + 1, end < 0 ? undefined : end)
      .replace(/[^\da-f]/gi, '')
    this.place = end < 0 ? this.bytes.length : end + 1
    return Buffer.from(digits.length % 2 ? `${digits}0` : digits, 'hex')
  }

  readText() {
    const { bytes } = this
    const found = []
    // Brackets inside a text need no backslash if they are paired. Only the outermost pair is
    // dropped: `(a(b)c)` gives a(b)c.
    let depth = 0
    for (;;) {
      const code = bytes[this.place]
      this.place += 1
      if (code === undefined) break
      if (code === 40 && depth++ === 0) continue
      if (code === 41 && --depth === 0) break
      if (code !== 92) {
        found.push(code)
        continue
      }
      // Up to three octal digits name a byte: `\101` is 65. A backslash at the end of a line joins
      // it to the next, with CR LF taken as one end. Before any other sign it vanishes, which is
      // how `\(` gives a bracket.
      const octal = /^[0-7]{1,3}/.exec(bytes.toString('latin1', this.place, this.place + 3))
      const sign = String.fromCharCode(bytes[this.place])
      if (octal) found.push(Number.parseInt(octal[0], 8) & 255)
      else if (sign === '\r' && bytes[this.place + 1] === 10) this.place += 1
      else if (sign !== '\n' && sign !== '\r') found.push(ESCAPES[sign] ?? bytes[this.place])
      this.place += octal ? octal[0].length : 1
    }
    return Buffer.from(found)
  }

  readList() {
    this.place += 1
    const items = []
    for (;;) {
      const item = this.next()
      // A list that was never closed ends at `>>` or `endobj` too, and keeps what it has instead
      // of swallowing the objects after it.
      if (item === undefined || (item instanceof Word && [']', '>>', 'endobj'].includes(item.value)))
        return items
      items.push(item)
    }
  }

  readDict() {
    this.place += 2
    const dict = new Map()
    for (;;) {
      const key = this.next()
      // The closing `>>` is a word and not a name, so it ends the loop here, as does the end of
      // the bytes or a damaged key. A key without a value is dropped, and of a repeated key the
      // last value counts.
      if (!(key instanceof Name)) return dict
      const value = this.next()
      if (value === undefined || (value instanceof Word && value.value === '>>')) return dict
      dict.set(key.value, value)
    }
  }
}

/** Writes a value as it stands in a file. */
export function write(value) {
  if (value === null || value === undefined) return 'null'
  if (value instanceof Name) {
    // The reverse of readName: blanks, delimiters, `#` and everything outside visible ASCII are
    // written as `#` and two digits.
    return `/${value.value.replace(/[^!-~]|[#()<>[\]{}/%]/g, (sign) => `#${sign.charCodeAt(0).toString(16).padStart(2, '0')}`)}`
  }
  if (value instanceof Ref) return `${value.number} ${value.generation} R`
  // In hexadecimal no byte needs escaping.
  if (Buffer.isBuffer(value)) return `<${value.toString('hex')}>`
  if (Array.isArray(value)) return `[${value.map(write).join(' ')}]`
  if (value instanceof Map)
    return `<<${[...value].map(([key, inner]) => `${write(new Name(key))} ${write(inner)}`).join(' ')}>>`
  // toFixed avoids exponents such as 1e-7, which PDF does not know. 1.5 becomes "1.50000" and then
  // "1.5".
  if (typeof value === 'number')
    return Number.isInteger(value) ? String(value) : value.toFixed(5).replace(/0+$/, '')
  return String(value)
}

/** Decodes texts that people read, such as titles and the values of forms. */
export function readWords(bytes) {
  if (!Buffer.isBuffer(bytes)) return ''
  // The first bytes tell the encoding. The UTF-16 decoder drops its mark by itself, while the
  // UTF-8 mark is skipped as three bytes. Without a mark each byte is one letter.
  if (bytes[0] === 0xfe && bytes[1] === 0xff) return new TextDecoder('utf-16be').decode(bytes)
  if (bytes[0] === 0xef && bytes[1] === 0xbb) return bytes.toString('utf8', 3)
  return new TextDecoder('windows-1252').decode(bytes)
}
