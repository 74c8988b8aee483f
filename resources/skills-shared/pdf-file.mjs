/** Opens a PDF file: finds its objects and its pages. */
import { readFile } from 'node:fs/promises'
import { Refusal } from './command-line.mjs'
import { createDecryption, isStandard } from './pdf-encryption.mjs'
import { unpackStream } from './pdf-filters.mjs'
import { Name, Reader, Ref, Stream, Word } from './pdf-syntax.mjs'

/**
 * PDF allows a single value where a list of one is meant, as for Filter or Kids. Nothing at all
 * becomes an empty list.
 */
const asList = (value) =>
  value === undefined || value === null ? [] : Array.isArray(value) ? value : [value]

export const openPdf = async (path) => readPdf(await readFile(path), path)

/** `path` names the file in refusals. Fails once more than `most` bytes were unpacked in all. */
export function readPdf(bytes, path, most = Number.POSITIVE_INFINITY) {
  if (!bytes.subarray(0, 2048).includes('%PDF-'))
    throw new Refusal(`${path} is not a PDF file, whatever its name says.`)
  // A place is a byte offset, or `{ stream, index }` for an object packed into a stream, or
  // undefined for a free number. `objects` keeps what was read, so the same number gives the same
  // Map each time, and listPages relies on that.
  const places = new Map()
  const objects = new Map()
  let unpacked = 0
  // Stays undefined while the Encrypt dictionary and the ID are read, as these are not encrypted
  // themselves.
  let decryption
  let trailer = readPlaces(bytes, places)
  // A damaged or missing list leaves no trailer with a Root, and then the whole file is searched
  // instead.
  if (!trailer?.has('Root')) trailer = searchPlaces(bytes, places)

  /** The object for which a reference stands. Any other value is returned as it is. */
  function get(value) {
    // Twenty steps end a circle of references. Only the number is looked up; the generation plays
    // no part.
    for (let count = 0; value instanceof Ref && count < 20; count += 1) value = load(value.number)
    return value
  }

  function load(number) {
    if (objects.has(number)) return objects.get(number)
    // The null stands in while the object is being read. A stream whose Length refers to the
    // stream itself then gets null instead of recursing without end.
    objects.set(number, null)
    const place = places.get(number)
    const found =
      place === undefined
        ? null
        : typeof place === 'number'
          ? readObject(place, number)
          : readPacked(place, number)
    objects.set(number, found)
    return found
  }

  function readObject(place, number) {
    const reader = new Reader(bytes, place)
    const [own, generation, word] = [reader.next(), reader.next(), reader.next()]
    // A wrong list may point into the middle of something else. Unless the object found there
    // carries the expected number, it counts as missing.
    if (own !== number || !(word instanceof Word) || word.value !== 'obj') return null
    const value = reader.next()
    if (!(value instanceof Map)) return decryption ? decryptTexts(value, number, generation) : (value ?? null)
    const dict = decryption ? decryptTexts(value, number, generation) : value
    reader.skipBlanks()
    if (bytes.toString('latin1', reader.place, reader.place + 6) !== 'stream') return dict
    let start = reader.place + 6
    // The data begins after CR LF or a lone LF, and a lone CR is accepted too.
    if (bytes[start] === 13) start += 1
    if (bytes[start] === 10) start += 1
    // Without a Length the end is NaN, the test below finds nothing, and the search for
    // `endstream` takes over.
    let end = start + (get(dict.get('Length')) ?? Number.NaN)
    // Length is believed only if `endstream` follows it. Twelve bytes leave room for that word of
    // nine letters and up to three blanks before it.
    if (!/^\s*endstream/.test(bytes.toString('latin1', end, end + 12))) {
      end = bytes.indexOf('endstream', start)
      if (end < 0) end = bytes.length
    }
    const raw = bytes.subarray(start, end)
    // Cross-reference streams are never encrypted, even in an encrypted file, so decrypting one
    // would spoil it.
    const isOpen = !decryption || ['XRef'].includes(dict.get('Type')?.value)
    return new Stream(dict, isOpen ? raw : decryption.stream(raw, number, generation))
  }

  // Every text inside an object, however deep, is decrypted with the number and generation of that
  // outer object. Lists and dictionaries are built anew; names, numbers and references pass
  // through.
  function decryptTexts(value, number, generation) {
    if (Buffer.isBuffer(value)) return decryption.text(value, number, generation)
    if (Array.isArray(value)) return value.map((item) => decryptTexts(item, number, generation))
    if (!(value instanceof Map)) return value ?? null
    return new Map([...value].map(([key, item]) => [key, decryptTexts(item, number, generation)]))
  }

  // The holder starts with pairs of object number and offset, and the offsets count from First.
  // With First at 20 and the pair "7 35", object 7 is read at byte 55. Its texts are not decrypted
  // again, because the holder was decrypted as a whole.
  function readPacked({ stream, index }, number) {
    const holder = load(stream)
    const content = holder instanceof Stream ? unpack(holder) : undefined
    if (!content) return null
    const head = new Reader(content)
    // N may be far too large in a damaged file. The content cannot hold more pairs than bytes, so
    // its length caps the count.
    const count = Math.min(get(holder.dict.get('N')), content.length)
    const list = Array.from({ length: count }, () => [head.next(), head.next()])
    // The index from the list is tried first; if another number stands there, the pair is looked
    // up by number.
    const entry = list[index]?.[0] === number ? list[index] : list.find(([own]) => own === number)
    return entry ? (new Reader(content, get(holder.dict.get('First')) + entry[1]).next() ?? null) : null
  }

  // Answers undefined for formats that unpackStream leaves alone. Results are not kept, so a
  // stream unpacked twice counts twice towards `most`.
  function unpack(stream) {
    // Takes the first of the keys that the dictionary has, long name before short, and resolves
    // both the list and its items, since unpackStream cannot follow references.
    const read = (...keys) =>
      asList(get(keys.map((key) => stream.dict.get(key)).find((value) => value !== undefined))).map(get)
    const settings = read('DecodeParms', 'DP').map((each) =>
      each instanceof Map ? new Map([...each].map(([key, value]) => [key, get(value)])) : each,
    )
    const content = unpackStream(stream.bytes, read('Filter', 'F'), settings)
    unpacked += content?.length ?? 0
    if (unpacked > most) throw new Refusal(`${path} holds too much to be read here.`)
    return content
  }

  const lock = get(trailer.get('Encrypt'))
  if (lock) {
    // createDecryption reads its dictionary without `get`, so references among the values are
    // resolved beforehand.
    const plain = new Map([...lock].map(([key, value]) => [key, get(value)]))
    decryption = isStandard(plain)
      ? createDecryption(plain, get(trailer.get('ID'))?.[0] ?? Buffer.alloc(0))
      : undefined
    if (!decryption)
      throw new Refusal(
        `${path} needs a password. Ask the user to open it and to save or print it as a PDF without one.`,
      )
    // Whatever was loaded so far was read without decryption. It must be forgotten, or its texts
    // would stay encrypted for the rest of the run.
    objects.clear()
  }
  const root = get(trailer.get('Root'))
  const pages = root instanceof Map ? listPages(get, root.get('Pages')) : []
  if (!pages.length)
    throw new Refusal(
      `${path} is damaged: no pages were found in it. Ask the user to open it and to print it as a new PDF.`,
    )
  return { get, unpack, pages, root, info: get(trailer.get('Info')), numbers: () => [...places.keys()] }
}

/** Each page with what it takes from the folders of pages around it. */
function listPages(get, top) {
  const pages = []
  // Damaged files may list a folder among its own children. Each node is visited once, which ends
  // such circles.
  const seen = new Set()
  const walk = (ref, inherited) => {
    const node = get(ref)
    if (!(node instanceof Map) || seen.has(node)) return
    seen.add(node)
    // Each node gets a copy, so what one folder or page sets does not reach its siblings. Values
    // of the node itself replace the inherited ones.
    const own = new Map(inherited)
    for (const key of ['Resources', 'MediaBox', 'CropBox', 'Rotate'])
      if (node.has(key)) own.set(key, node.get(key))
    if (node.has('Kids')) for (const kid of asList(get(node.get('Kids')))) walk(kid, own)
    else pages.push({ ref, dict: new Map([...own, ...node]) })
  }
  walk(top, new Map())
  return pages
}

export function sizeOf({ get }, { dict }) {
  // CropBox, the visible part, goes before MediaBox. Either may come from a folder, as listPages
  // has merged them into the page.
  const box = (get(dict.get('CropBox')) ?? get(dict.get('MediaBox')) ?? [0, 0, 595, 842]).map(get)
  // The corners may be given in any order, hence the absolute differences.
  const [width, height] = [Math.abs(box[2] - box[0]), Math.abs(box[3] - box[1])]
  // A quarter turn swaps the sides: 90 and -90 leave a remainder that is not zero, while 0 and 180
  // leave none.
  return (get(dict.get('Rotate')) ?? 0) % 180 ? [height, width] : [width, height]
}

/**
 * Reads the lists that say where each object stands, from the newest back. Answers the newest trailer, or undefined when a
 * list is damaged.
 */
function readPlaces(bytes, places) {
  const tail = bytes.toString('latin1', Math.max(0, bytes.length - 2048))
  // Each update of a file appends its own `startxref`, so the last one leads to the newest list.
  const starts = [...tail.matchAll(/startxref\s+(\d+)/g)]
  const queue = starts.length ? [Number(starts.at(-1)[1])] : []
  const seen = new Set()
  let newest
  while (queue.length) {
    const start = queue.shift()
    // A list that points back to itself or to one already read would otherwise keep the loop going
    // forever.
    if (seen.has(start) || start >= bytes.length) continue
    seen.add(start)
    const reader = new Reader(bytes, start)
    const first = reader.next()
    const trailer =
      first instanceof Word && first.value === 'xref'
        ? readTable(reader, places)
        : readXrefStream(bytes, start, places)
    if (!trailer) return undefined
    // The first trailer read is the newest, and the entries follow the same rule: both readers
    // leave a number alone once it has a place. XRefStm is queued before Prev, so it wins over
    // older lists.
    newest ??= trailer
    for (const key of ['XRefStm', 'Prev'])
      if (typeof trailer.get(key) === 'number') queue.push(trailer.get(key))
  }
  return newest
}

/**
 * A table is made of sections: a first number, a count, and that many rows of three values. The
 * word `trailer` ends it. Anything else means damage and sends readPdf to searchPlaces.
 */
function readTable(reader, places) {
  for (;;) {
    let first = reader.next()
    if (first instanceof Word && first.value === 'trailer') {
      const trailer = reader.next()
      return trailer instanceof Map ? trailer : undefined
    }
    const count = reader.next()
    if (typeof first !== 'number' || typeof count !== 'number') return undefined
    for (let index = 0; index < count; index += 1) {
      const [place, generation, kind] = [reader.next(), reader.next(), reader.next()]
      // The list of a damaged file may announce billions of objects that it does not hold.
      if (kind === undefined) return undefined
      // Each file has an object 0 that is never used. Some scanners count it as 1, and all others one too high.
      if (index === 0 && first === 1 && generation === 65535 && kind?.value === 'f') first = 0
      // Free numbers are stored as undefined and not left out, so an older list cannot bring a
      // deleted object back.
      if (kind?.value === 'n' && !places.has(first + index)) places.set(first + index, place)
      else if (kind?.value === 'f' && !places.has(first + index)) places.set(first + index, undefined)
    }
  }
}

function readXrefStream(bytes, start, places) {
  const reader = new Reader(bytes, start)
  // The number and generation before `obj` are not needed here, but must be read to reach the
  // dictionary.
  const [, , word, dict] = [reader.next(), reader.next(), reader.next(), reader.next()]
  if (word?.value !== 'obj' || !(dict instanceof Map) || dict.get('Type')?.value !== 'XRef') return undefined
  const from = bytes.indexOf('stream', reader.place) + 6
  const begin = from + (bytes[from] === 13 ? 2 : 1)
  const raw = bytes.subarray(begin, begin + dict.get('Length'))
  const content = unpackStream(raw, asList(dict.get('Filter')), asList(dict.get('DecodeParms')))
  if (!content) return undefined
  const widths = dict.get('W')
  if (!Array.isArray(widths) || widths.some((width) => width > 8)) return undefined
  const ranges = dict.get('Index') ?? [0, dict.get('Size')]
  let place = 0
  // Reads the next field, highest byte first, and moves on. A width of 0 takes no bytes and gives
  // the default, so a missing kind means 1. With widths 1, 2, 1 the bytes 1, 2, 16, 0 give kind 1
  // at offset 528. Multiplying, unlike shifting, also keeps offsets beyond 31 bits right.
  const number = (width, otherwise) => {
    if (!width) return otherwise
    let value = 0
    for (let index = 0; index < width; index += 1) value = value * 256 + (content[place++] ?? 0)
    return value
  }
  for (let range = 0; range < ranges.length; range += 2) {
    for (let index = 0; index < ranges[range + 1]; index += 1) {
      const [kind, second, third] = [number(widths[0], 1), number(widths[1], 0), number(widths[2], 0)]
      // Index may promise more entries than there are. Reading past the content ends the list with
      // what was found.
      if (place > content.length) return dict
      const own = ranges[range] + index
      if (places.has(own)) continue
      // Kind 1 lies at a byte offset, kind 2 in an object stream at an index; other kinds are
      // treated as free.
      places.set(own, kind === 1 ? second : kind === 2 ? { stream: second, index: third } : undefined)
    }
  }
  return dict
}

/** For files whose list of places is wrong: the objects say themselves what they are. */
function searchPlaces(bytes, places) {
  places.clear()
  // Latin-1 gives one character per byte, so positions in the text are also offsets in the file.
  const text = bytes.toString('latin1')
  let trailer = new Map()
  // Later matches overwrite earlier ones, so the last copy of an object wins, as it does when a
  // file is updated by appending. The lookbehind keeps a match from starting inside a longer
  // number.
  for (const found of text.matchAll(/(?<!\d)(\d{1,9})\s+\d{1,5}\s+obj\b/g))
    places.set(Number(found[1]), found.index)
  for (const found of text.matchAll(/\btrailer\b/g)) {
    const dict = new Reader(bytes, found.index + 7).next()
    if (dict instanceof Map && dict.has('Root')) trailer = dict
  }
  // The loop adds packed objects to `places`. Going through a copy keeps it from meeting these,
  // whose places are not offsets.
  const direct = [...places]
  for (const [number, place] of direct) {
    const reader = new Reader(bytes, place)
    const [, , , dict] = [reader.next(), reader.next(), reader.next(), reader.next()]
    const type = dict instanceof Map ? dict.get('Type')?.value : undefined
    // Without a usable trailer, the catalogue itself supplies the Root.
    if (type === 'Catalog' && !trailer.has('Root')) trailer.set('Root', new Ref(number, 0))
    if (type === 'XRef' && dict.has('Root')) trailer = dict
    if (type !== 'ObjStm') continue
    const from = bytes.indexOf('stream', reader.place) + 6
    const begin = from + (bytes[from] === 13 ? 2 : 1)
    const end = bytes.indexOf('endstream', begin)
    const content = unpackStream(
      bytes.subarray(begin, end),
      asList(dict.get('Filter')),
      asList(dict.get('DecodeParms')),
    )
    const head = new Reader(content ?? Buffer.alloc(0))
    for (let index = 0; index < dict.get('N'); index += 1) {
      const inner = head.next()
      if (inner === undefined) break
      head.next()
      // Objects found directly in the file keep their place; a packed one only fills a gap.
      if (typeof inner === 'number' && !places.has(inner)) places.set(inner, { stream: number, index })
    }
  }
  return trailer
}

/**
 * Does not follow references, so a caller resolves the value first.
 */
export const nameOf = (value) => (value instanceof Name ? value.value : undefined)
