/**
 * Reads a mail as Outlook saves it (.msg): a small file system in a file, in which each field is a file named after its
 * number.
 */
import { toText } from './message.mjs'
import { Refusal } from './shared/command-line.mjs'

const END = 0xfffffffa

function openStore(bytes) {
  const sectorSize = 1 << bytes.readUInt16LE(30)
  const smallSize = 1 << bytes.readUInt16LE(32)
  const sector = (number) => bytes.subarray((number + 1) * sectorSize, (number + 2) * sectorSize)
  const numbers = (part) =>
    Array.from({ length: Math.floor(part.length / 4) }, (_, index) => part.readUInt32LE(index * 4))
  const follow = (table, start) => {
    const chain = []
    for (let next = start; next < END && chain.length <= table.length; next = table[next] ?? END)
      chain.push(next)
    return chain
  }
  const lists = numbers(bytes.subarray(76, 512)).filter((number) => number < END)
  for (let next = bytes.readUInt32LE(68), count = 0; next < END && count < 10_000; count += 1) {
    const more = numbers(sector(next))
    next = more.pop()
    lists.push(...more.filter((number) => number < END))
  }
  const table = lists.flatMap((number) => numbers(sector(number)))
  const read = (start) => Buffer.concat(follow(table, start).map(sector))
  const smallTable = numbers(read(bytes.readUInt32LE(60)))
  const directory = read(bytes.readUInt32LE(48))
  const entries = Array.from({ length: Math.floor(directory.length / 128) }, (_, index) => {
    const entry = directory.subarray(index * 128, index * 128 + 128)
    return {
      name: entry.toString('utf16le', 0, Math.max(0, entry.readUInt16LE(64) - 2)),
      type: entry[66],
      left: entry.readUInt32LE(68),
      right: entry.readUInt32LE(72),
      child: entry.readUInt32LE(76),
      start: entry.readUInt32LE(116),
      size: entry.readUInt32LE(120),
    }
  })
  const small = entries[0] ? read(entries[0].start) : Buffer.alloc(0)
  const limit = bytes.readUInt32LE(56)
  const contentOf = ({ start, size }) => {
    if (size >= limit) return read(start).subarray(0, size)
    const parts = follow(smallTable, start).map((number) =>
      small.subarray(number * smallSize, (number + 1) * smallSize),
    )
    return Buffer.concat(parts).subarray(0, size)
  }
  /** Lists the entries of a folder, which are stored as a tree: each names two neighbours. */
  const listFolder = ({ child }) => {
    const found = []
    const walk = (index) => {
      const entry = entries[index]
      if (!entry || found.includes(entry)) return
      found.push(entry)
      walk(entry.left)
      walk(entry.right)
    }
    walk(child)
    return found
  }
  return { root: entries[0], listFolder, contentOf }
}

export function readOutlookMessage(bytes) {
  if (bytes.length < 1536 || bytes.readUInt32BE(0) !== 0xd0cf11e0)
    throw new Refusal('This file is no Outlook message, whatever its name says.')
  const { root, listFolder, contentOf } = openStore(bytes)
  const list = listFolder(root).find(({ name }) => name === '__properties_version1.0')
  const fixed = readFixed(list ? contentOf(list) : Buffer.alloc(0))
  // The encoding of the mail's fields, its language, and the encoding of its HTML; some mails name only one of them.
  const [page, language, pageOfHtml] = [0x3ffd_0003, 0x3ff1_0003, 0x3fde_0003].map((id) =>
    fixed.get(id)?.readUInt32LE(),
  )
  const pages = [page ?? findPage(language), pageOfHtml]
  const encodings = { '001E': toEncoding(pages[0] ?? pages[1]), '0102': toEncoding(pages[1] ?? pages[0]) }
  const fieldsOf = (folder) => {
    const entries = listFolder(folder)
    const get = (id) => {
      const entry = entries.find(({ name }) => name.toUpperCase().startsWith(`__SUBSTG1.0_${id}`))
      return entry && { kind: entry.name.slice(-4).toUpperCase(), content: contentOf(entry) }
    }
    const text = (id) => {
      const field = get(id)
      if (!field) return ''
      const letters =
        field.kind === '001F'
          ? field.content.toString('utf16le')
          : decode(field.content, encodings[field.kind])
      // Outlook ends some texts with a zero, such as the list of all receivers.
      return letters.replaceAll('\0', '')
    }
    return { entries, get, text }
  }
  const mail = fieldsOf(root)
  const folders = mail.entries.filter(({ name }) => name.startsWith('__attach'))
  const address = mail.text('5D01') || mail.text('0C1F')
  const html = mail.text('1013')
  return {
    subject: mail.text('0037'),
    from: [mail.text('0C1A'), address.includes('@') && `<${address}>`].filter(Boolean).join(' '),
    to: mail.text('0E04'),
    cc: mail.text('0E03'),
    date: readDate(fixed),
    text: (mail.text('1000') || toText(html))
      .replace(/\r\n?/g, '\n')
      .replace(/\n{3,}/g, '\n\n')
      .trim(),
    attachments: folders.flatMap((folder) => {
      const fields = fieldsOf(folder)
      const content = fields.get('3701')?.content
      return content
        ? [{ name: fields.text('3707') || fields.text('3704') || 'attachment', bytes: content }]
        : []
    }),
  }
}

/** The encodings of older mails, by the numbers that Windows has for them. */
const ENCODINGS = {
  874: 'windows-874',
  932: 'shift_jis',
  936: 'gb18030',
  949: 'euc-kr',
  950: 'big5',
  20866: 'koi8-r',
  21866: 'koi8-u',
  28592: 'iso-8859-2',
  28595: 'iso-8859-5',
  51932: 'euc-jp',
  54936: 'gb18030',
  65001: 'utf-8',
}

/** Encodings, each with the languages that are written in it, all by the numbers of Windows. */
const PAGES = [
  [874, 30],
  [932, 17],
  [949, 18],
  [1250, 5, 14, 21, 24, 26, 27, 28, 36],
  [1251, 2, 25, 34, 35, 47],
  [1253, 8],
  [1254, 31, 44],
  [1255, 13],
  [1256, 1, 32, 41],
  [1257, 37, 38, 39],
  [1258, 42],
]
const [CHINESE, ENGLISH] = [4, 9]

/** The encoding that belongs to a language. English tells nothing, since it can be written in any encoding. */
function findPage(language) {
  // Only the lower bits name the language; the upper ones name the country.
  const number = (language ?? 0) & 0x3ff
  if (!number || number === ENGLISH) return undefined
  if (number === CHINESE) return [0x804, 0x1004].includes(language) ? 936 : 950
  return PAGES.find(([, ...languages]) => languages.includes(number))?.[0] ?? 1252
}

const toEncoding = (page) =>
  ENCODINGS[page] ?? (page >= 1250 && page <= 1258 ? `windows-${page}` : 'windows-1252')

function decode(bytes, encoding) {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return new TextDecoder(encoding === 'utf-8' ? 'windows-1252' : encoding).decode(bytes)
  }
}

/** Fields of a fixed size stand together, 16 bytes each behind a head of 32. */
function readFixed(bytes) {
  const fields = new Map()
  for (let place = 32; place + 16 <= bytes.length; place += 16)
    fields.set(bytes.readUInt32LE(place), bytes.subarray(place + 8, place + 16))
  return fields
}

/** When a mail was sent, or else when it came. Times count from 1601. */
function readDate(fields) {
  const time = fields.get(0x0039_0040) ?? fields.get(0x0e06_0040)
  return time && new Date(Number(time.readBigUInt64LE() / 10_000n) - 11_644_473_600_000)
}
