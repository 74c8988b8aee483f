/** Reads a mail as mail programs save it (.eml). */
import { decodeText as guessText } from './shared/command-line.mjs'

const BLANK_LINE = /\r?\n\r?\n/

/** Answers `{ subject, from, to, cc, date, text, attachments: [{ name, bytes }] }`. */
export function readMessage(bytes) {
  // Splits the mail into head and body, then lets `collect` sort all nested parts into `found`.
  // Headers stay encoded until `head` decodes them.
  const root = readPart(bytes)
  const found = { texts: [], pages: [], attachments: [] }
  collect(root, found)
  // HTML is only turned into text if no part has plain text, since mails often carry the same
  // content in both forms.
  const text = found.texts.length ? found.texts.join('\n') : found.pages.map(toText).join('\n')
  const head = (name) => decodeWords(root.headers.get(name) ?? '')
  // A missing or unreadable date gives an invalid `Date`, which is answered as undefined.
  const date = new Date(root.headers.get('date') ?? '')
  return {
    subject: head('subject'),
    from: head('from'),
    to: head('to'),
    cc: head('cc'),
    date: Number.isNaN(date.getTime()) ? undefined : date,
    text: text
      .replace(/\r\n?/g, '\n')
      .replace(/\n{3,}/g, '\n\n')
      .trim(),
    attachments: found.attachments,
  }
}

function readPart(bytes) {
  // Latin-1 makes one character of each byte, so positions in this text are also positions in
  // `bytes`. With UTF-8 the cuts below would be shifted by letters of several bytes.
  const text = bytes.toString('latin1')
  // Some parts have no head, and begin with an empty line.
  const end = BLANK_LINE.exec(text)
  // Without an empty line everything counts as head, and the body is empty.
  const headEnd = end ? end.index : text.length
  const headers = new Map()
  // Some programs write letters such as "ü" into the head without encoding them.
  const lines = guessText(bytes.subarray(0, headEnd))
    .replace(/\r?\n[ \t]+/g, ' ')
    .split(/\r?\n/)
  for (const line of lines) {
    const colon = line.indexOf(':')
    const name = line.slice(0, colon).trim().toLowerCase()
    // The first header of a name wins, and later ones are ignored. Lines without a colon, or with
    // nothing before it, are dropped.
    if (colon > 0 && !headers.has(name)) headers.set(name, line.slice(colon + 1).trim())
  }
  // The body is a view of the same memory as `bytes`, not a copy.
  return { headers, body: end ? bytes.subarray(end.index + end[0].length) : Buffer.alloc(0) }
}

/**
 * Walks through the parts in their order and adds to `found`, which all levels of the recursion
 * share.
 */
function collect(part, found, depth = 0) {
  const type = readValue(part.headers.get('content-type') ?? 'text/plain')
  const place = readValue(part.headers.get('content-disposition') ?? '')
  const kind = type.value.toLowerCase()
  const edge = type.settings.get('boundary')
  // A multipart without a boundary, or one nested 20 levels deep, is not opened but handled as a
  // single part, so the recursion ends.
  if (kind.startsWith('multipart/') && edge && depth < 20) {
    for (const inner of split(part.body, edge)) collect(readPart(inner), found, depth + 1)
    return
  }
  const content = decodeBody(part)
  const name = decodeWords(place.settings.get('filename') ?? type.settings.get('name') ?? '')
  // A text with a file name is an attachment even if the mail does not call it one.
  const isText = !name && place.value.toLowerCase() !== 'attachment'
  // What is neither plain text nor HTML is kept as an attachment unless it is empty. An enclosed
  // mail is not opened: without a name it becomes "message.eml", and a nameless image/png becomes
  // "part.png".
  if (isText && kind === 'text/plain') found.texts.push(decodeText(content, type.settings.get('charset')))
  else if (isText && kind === 'text/html') found.pages.push(decodeText(content, type.settings.get('charset')))
  else if (content.length)
    found.attachments.push({
      name: name || `${kind === 'message/rfc822' ? 'message.eml' : `part.${kind.split('/').at(-1)}`}`,
      bytes: content,
    })
}

function split(body, edge) {
  const text = body.toString('latin1')
  // The line end before a boundary belongs to the mark and not to the part. The boundary is
  // escaped, since signs such as "." or "+" would otherwise act as a pattern.
  const mark = new RegExp(
    `(?:^|\\r?\\n)--${edge.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')}(--)?[ \\t]*(?:\\r?\\n|$)`,
    'g',
  )
  const marks = [...text.matchAll(mark)]
  return marks.flatMap((found, index) => {
    // Group 1 is the "--" of the closing mark: what follows it is no part. What stands before the
    // first mark is left out too, and a last part without a closing mark runs to the end of the
    // body.
    if (found[1]) return []
    const start = found.index + found[0].length
    return [body.subarray(start, marks[index + 1]?.index ?? body.length)]
  })
}

/** Reads headers such as `text/plain; charset="utf-8"; name*0*=utf-8''a%20b`. */
function readValue(text) {
  const [value] = text.split(';')
  const settings = new Map()
  const parts = new Map()
  for (const [, name, number, star, quoted, plain] of text.matchAll(
    /;\s*([\w-]+)(?:\*(\d+))?(\*)?=(?:"((?:[^"\\]|\\.)*)"|([^;]*))/g,
  )) {
    const content = quoted?.replace(/\\(.)/g, '$1') ?? plain.trim()
    const key = name.toLowerCase()
    // Plain settings are done at once. Numbered or starred ones are pieces, which have to wait
    // until all are found.
    if (number === undefined && !star) settings.set(key, content)
    else
      parts.set(key, [
        ...(parts.get(key) ?? []),
        { number: Number(number ?? 0), isEncoded: Boolean(star), content },
      ])
  }
  // Runs after the plain settings, so `filename*` replaces a `filename` that is also given.
  for (const [key, pieces] of parts) {
    // The pieces may stand in any order, and are sorted as numbers, so that 10 comes after 2.
    const sorted = pieces.toSorted((one, other) => one.number - other.number)
    const charset = /^([^']*)'[^']*'/.exec(sorted[0].content)
    // The pieces are joined as bytes and decoded afterwards, since a letter of several bytes may
    // be divided between two of them. The prefix with the charset, such as utf-8'', is only taken
    // off the first.
    const bytes = sorted.map(({ content, isEncoded }, index) => {
      const own = index === 0 && charset ? content.slice(charset[0].length) : content
      return isEncoded
        ? Buffer.from(
            own.replace(/%([\da-f]{2})/gi, (_, hex) => String.fromCharCode(Number.parseInt(hex, 16))),
            'latin1',
          )
        : Buffer.from(own)
    })
    settings.set(key, decodeText(Buffer.concat(bytes), charset?.[1]))
  }
  return { value: value.trim(), settings }
}

function decodeBody({ headers, body }) {
  const way = headers.get('content-transfer-encoding')?.toLowerCase()
  if (way === 'base64') return Buffer.from(body.toString('latin1'), 'base64')
  // Line ends after "=" only wrap the text and go first. If "=3D" were decoded before, its "=" at
  // the end of a line would swallow a real line end.
  return way === 'quoted-printable'
    ? decodeQuoted(body.toString('latin1').replace(/=[ \t]*\r?\n/g, ''))
    : body
}

/**
 * Gives bytes and not text: "=C3=BC" becomes two bytes, which only the charset turns into "ü".
 */
const decodeQuoted = (text) =>
  Buffer.from(
    text.replace(/=([\da-f]{2})/gi, (_, hex) => String.fromCharCode(Number.parseInt(hex, 16))),
    'latin1',
  )

function decodeText(bytes, charset) {
  // Many programs name US-ASCII, and still write letters that it does not have.
  if (!charset || /^us-ascii$/i.test(charset)) return guessText(bytes)
  try {
    // The encoding gb18030 also covers the characters of the two older ones. Bytes that do not fit
    // are replaced without an error, so only an unknown name leads to the fallback.
    return new TextDecoder(charset.replace(/^(?:gb2312|gbk)$/i, 'gb18030')).decode(bytes)
  } catch {
    // `TextDecoder` does not know the encoding that the mail names.
    return new TextDecoder('windows-1252').decode(bytes)
  }
}

/** Decodes words such as "=?utf-8?B?…?=" in headers. Letters may be cut in two between them. */
function decodeWords(text) {
  // White space between two encoded words is no part of the text and is removed, while that beside
  // ordinary words stays.
  return text
    .replace(/(=\?[^?]+\?[bq]\?[^?]*\?=)\s+(?==\?[^?]+\?[bq]\?)/gi, '$1')
    .replace(/(?:=\?[^?]+\?[bq]\?[^?]*\?=)+/gi, (words) => {
      // The charset ends before a "*", which may add a language to it.
      const parts = [...words.matchAll(/=\?([^?*]+)[^?]*\?([bq])\?([^?]*)\?=/gi)]
      const charset = parts[0]?.[1]
      const decode = ([, , way, content]) =>
        way.toLowerCase() === 'b'
          ? Buffer.from(content, 'base64')
          : decodeQuoted(content.replaceAll('_', ' '))
      // Words of one charset are joined as bytes before decoding, so a letter cut between them is
      // whole again. With different charsets each word has to be decoded alone.
      const isOne = parts.every(([, own]) => own.toLowerCase() === charset?.toLowerCase())
      return isOne
        ? decodeText(Buffer.concat(parts.map(decode)), charset)
        : parts.map((part) => decodeText(decode(part), part[1])).join('')
    })
}

/** The signs of HTML that have names, from 160 on in their order. */
const LATIN =
  'nbsp iexcl cent pound curren yen brvbar sect uml copy ordf laquo not shy reg macr deg plusmn sup2 sup3 acute micro para middot cedil sup1 ordm raquo frac14 frac12 frac34 iquest Agrave Aacute Acirc Atilde Auml Aring AElig Ccedil Egrave Eacute Ecirc Euml Igrave Iacute Icirc Iuml ETH Ntilde Ograve Oacute Ocirc Otilde Ouml times Oslash Ugrave Uacute Ucirc Uuml Yacute THORN szlig agrave aacute acirc atilde auml aring aelig ccedil egrave eacute ecirc euml igrave iacute icirc iuml eth ntilde ograve oacute ocirc otilde ouml divide oslash ugrave uacute ucirc uuml yacute thorn yuml'
/**
 * Later lists override earlier ones, so `nbsp` ends up as the space below and not as character
 * 160. Names keep their case, as "Auml" and "auml" differ.
 */
const SIGNS = {
  ...Object.fromEntries(LATIN.split(' ').map((name, index) => [name, String.fromCharCode(160 + index)])),
  ...{ amp: '&', lt: '<', gt: '>', quot: '"', apos: "'", nbsp: ' ', euro: '€', trade: '™', bull: '•' },
  ...{
    ndash: '–',
    mdash: '—',
    hellip: '…',
    rsquo: '’',
    lsquo: '‘',
    sbquo: '‚',
    ldquo: '“',
    rdquo: '”',
    bdquo: '„',
  },
}

/**
 * The order matters. White space is collapsed before tags add line ends, links are read before the
 * tags go, and signs such as "&lt;" are decoded after that, or the text they stand for would be
 * removed as a tag. Numbers are capped at the highest code point, since `fromCodePoint` throws
 * beyond it.
 */
export function toText(html) {
  return html
    .replace(/<(style|script|head|title)\b[\s\S]*?<\/\1\s*>|<!--[\s\S]*?-->/gi, '')
    .replace(/\s+/g, ' ')
    .replace(/<a\b[^>]*?href=["']?(https?:[^"'\s>]+)[^>]*>(.*?)<\/a>/gi, (_, address, label) =>
      label.includes(address) ? label : `${label} (${address})`,
    )
    .replace(/<li\b[^>]*>/gi, '\n- ')
    .replace(/<\/t[dh]>/gi, '   ')
    .replace(/<br\b[^>]*>|<\/(?:div|tr|li|ul|ol|table|h\d)>/gi, '\n')
    .replace(/<\/p>|<hr\b[^>]*>/gi, '\n\n')
    .replace(/<[^>]+>/g, '')
    .replace(/&(?:#x([\da-f]+)|#(\d+)|(\w+));/gi, (whole, hex, number, name) =>
      name
        ? (SIGNS[name] ?? whole)
        : String.fromCodePoint(Math.min(0x10ffff, hex ? Number.parseInt(hex, 16) : Number(number))),
    )
    .replace(/[^\S\n]*\n[^\S\n]*/g, '\n')
}
