/** Writes a PDF file of pages from others. */
import { listAttached, listBookmarks, writeBookmarks } from './beside-pages.mjs'
import { nameOf } from './shared/pdf-file.mjs'
import { Name, Ref, Stream, write } from './shared/pdf-syntax.mjs'

export function createPdf() {
  const objects = []
  const add = (value) => {
    objects.push(value)
    return new Ref(objects.length, 0)
  }
  const [root, tree] = [new Map(), new Map()]
  const rootRef = add(root)
  const treeRef = add(tree)
  const kids = []
  const fields = []
  const layers = { all: [], hidden: [] }
  const bookmarks = []
  const attached = new Map()
  const known = new Set()
  let form
  let info
  root.set('Type', new Name('Catalog')).set('Pages', treeRef)
  tree.set('Type', new Name('Pages')).set('Kids', kids)

  /** Copies an object with all that it names, each once. */
  function createCopier(pdf) {
    const copies = new Map()
    // A link to a page that does not come along would bring that page, and all that it names.
    const pages = new Set(pdf.pages.map(({ ref }) => ref.number))
    const copy = (value) => {
      if (value instanceof Ref) {
        if (copies.has(value.number)) return copies.get(value.number)
        if (pages.has(value.number)) return null
        const ref = add(null)
        copies.set(value.number, ref)
        objects[ref.number - 1] = copy(pdf.get(value))
        return ref
      }
      if (Array.isArray(value)) return value.map(copy)
      if (value instanceof Stream) {
        const dict = copy(value.dict)
        return new Stream(dict.set('Length', value.bytes.length), value.bytes)
      }
      if (value instanceof Map) return new Map([...value].map(([key, inner]) => [key, copy(inner)]))
      return value
    }
    return { copy, copies }
  }

  return {
    /** Adds `pages`, a list of `{ page, turn }` in their new order. What it answers is meant for `addBeside`. */
    addPages(pdf, pages) {
      const { copy, copies } = createCopier(pdf)
      const refs = pages.map(({ page }) => {
        const ref = add(null)
        // Where a page is added twice, links to it lead to the first copy.
        if (!copies.has(page.ref.number)) copies.set(page.ref.number, ref)
        return ref
      })
      for (const [index, { page, turn = 0 }] of pages.entries()) {
        const dict = new Map()
        // The order in which a screen reader goes through the whole file does not hold for a part of it.
        for (const [key, value] of page.dict)
          if (!['Parent', 'StructParents', 'B'].includes(key)) dict.set(key, copy(value))
        dict.set('Parent', treeRef)
        if (turn) dict.set('Rotate', ((((pdf.get(page.dict.get('Rotate')) ?? 0) + turn) % 360) + 360) % 360)
        objects[refs[index].number - 1] = dict
        kids.push(refs[index])
      }
      const found = listLayers(pdf)
      for (const kind of ['all', 'hidden'])
        layers[kind].push(...found[kind].filter(({ number }) => copies.has(number)).map(copy))
      const own = pdf.get(pdf.root.get('AcroForm'))
      if (!(own instanceof Map)) return { copy, copies }
      const used = (pdf.get(own.get('Fields')) ?? []).filter(
        (field) => field instanceof Ref && copies.has(field.number),
      )
      fields.push(...used.map(copy))
      form ??= new Map(
        [...own]
          .filter(([key]) => key !== 'Fields' && key !== 'XFA')
          .map(([key, value]) => [key, copy(value)]),
      )
      return { copy, copies }
    },
    /** Bookmarks and attached files; `isWhole` when all pages come from this file, which then also keeps its title. */
    addBeside(pdf, { copy, copies }, isWhole) {
      const copyMarks = (list) =>
        list.map((mark) => ({ ...mark, place: copy(mark.place), inner: copyMarks(mark.inner) }))
      bookmarks.push(...copyMarks(listBookmarks(pdf, copies)))
      // One file may be added in several parts, but its attachments only once.
      if (known.has(pdf)) return
      known.add(pdf)
      for (const [name, file] of listAttached(pdf)) {
        let key = name
        for (let count = 2; attached.has(key.toString('hex')); count += 1)
          key = Buffer.concat([name, Buffer.from(name[0] === 0xfe ? `\0 \0${count}` : ` ${count}`)])
        attached.set(key.toString('hex'), copy(file))
      }
      const linked = pdf.get(pdf.root.get('AF'))
      if (Array.isArray(linked)) root.set('AF', [...(root.get('AF') ?? []), ...linked.map(copy)])
      if (!isWhole) return
      for (const key of ['Lang', 'Metadata', 'OutputIntents', 'ViewerPreferences'])
        if (pdf.root.has(key)) root.set(key, copy(pdf.root.get(key)))
      if (pdf.info instanceof Map) info = add(copy(pdf.info))
    },
    toBytes() {
      if (bookmarks.length) root.set('Outlines', writeBookmarks(bookmarks, add))
      if (attached.size) {
        const names = [...attached].toSorted(([one], [other]) => (one < other ? -1 : 1))
        const list = new Map([['Names', names.flatMap(([name, file]) => [Buffer.from(name, 'hex'), file])]])
        root.set('Names', new Map([['EmbeddedFiles', list]]))
      }
      tree.set('Count', kids.length)
      if (fields.length) root.set('AcroForm', form.set('Fields', fields))
      if (layers.all.length) {
        const shown = new Map([
          ['Order', layers.all],
          ['OFF', layers.hidden],
        ])
        root.set(
          'OCProperties',
          new Map([
            ['OCGs', layers.all],
            ['D', shown],
          ]),
        )
      }
      return writeObjects(
        objects.map((value, index) => [index + 1, value]),
        rootRef,
        info,
      )
    },
  }
}

/**
 * Layers are what a page can hold without showing it, such as its text in another language. Only the file itself says which
 * are hidden.
 */
function listLayers({ get, root }) {
  const properties = get(root.get('OCProperties'))
  if (!(properties instanceof Map)) return { all: [], hidden: [] }
  const settings = get(properties.get('D'))
  const listed = (name) => new Set((get(settings?.get(name)) ?? []).map(({ number }) => number))
  const [on, off] = [listed('ON'), listed('OFF')]
  const isClosed = nameOf(get(settings?.get('BaseState'))) === 'OFF'
  const all = (get(properties.get('OCGs')) ?? []).filter((layer) => layer instanceof Ref)
  return { all, hidden: all.filter(({ number }) => (isClosed ? !on.has(number) : off.has(number))) }
}

/** The same file, readable for programs that stop at a lock against changes or at a wrong list of contents. */
export function writePlainly(pdf) {
  const objects = pdf.numbers().flatMap((number) => {
    const value = pdf.get(new Ref(number, 0))
    // The streams that packed other objects, and the old lists of places, are not needed once all objects stand by
    // themselves.
    if (value === null || ['ObjStm', 'XRef'].includes(nameOf(value.dict?.get?.('Type')))) return []
    if (value instanceof Stream) value.dict.set('Length', value.bytes.length)
    return [[number, value]]
  })
  const refOf = (wanted) => {
    const [number] = objects.find(([, value]) => value === wanted) ?? []
    return number && new Ref(number, 0)
  }
  return writeObjects(objects, refOf(pdf.root), refOf(pdf.info))
}

function writeObjects(objects, root, info) {
  const parts = [Buffer.from('%PDF-1.7\n%\xe2\xe3\xcf\xd3\n', 'latin1')]
  const places = new Map()
  let length = parts[0].length
  const put = (bytes) => {
    parts.push(bytes)
    length += bytes.length
  }
  for (const [number, value] of objects) {
    places.set(number, length)
    const isStream = value instanceof Stream
    put(
      Buffer.from(
        `${number} 0 obj\n${write(isStream ? value.dict : value)}\n${isStream ? 'stream\n' : 'endobj\n'}`,
        'latin1',
      ),
    )
    if (!isStream) continue
    put(value.bytes)
    put(Buffer.from('\nendstream\nendobj\n'))
  }
  const start = length
  const size = [...places.keys()].reduce((most, number) => Math.max(most, number), 0) + 1
  const lines = Array.from({ length: size }, (_, number) => {
    const place = places.get(number)
    return place === undefined ? '0000000000 65535 f \n' : `${String(place).padStart(10, '0')} 00000 n \n`
  })
  const trailer = new Map([['Size', size], ['Root', root], ...(info ? [['Info', info]] : [])])
  put(
    Buffer.from(
      `xref\n0 ${size}\n${lines.join('')}trailer\n${write(trailer)}\nstartxref\n${start}\n%%EOF\n`,
      'latin1',
    ),
  )
  return Buffer.concat(parts)
}
