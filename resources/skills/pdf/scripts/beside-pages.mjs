/** What a PDF file has beside its pages, and goes on having when these are joined or ordered: bookmarks and attached files. */
import { nameOf } from './shared/pdf-file.mjs'
import { Name, Ref } from './shared/pdf-syntax.mjs'

/** The most levels of bookmarks that are read: more than any list of contents has. */
const DEEPEST = 50

/** The pairs of a list of names, which may be divided into several. */
function listNames({ get }, top) {
  const pairs = []
  const seen = new Set()
  const walk = (ref) => {
    const node = get(ref)
    if (!(node instanceof Map) || seen.has(node)) return
    seen.add(node)
    const own = get(node.get('Names')) ?? []
    for (let place = 0; place + 1 < own.length; place += 2) pairs.push([get(own[place]), own[place + 1]])
    for (const kid of get(node.get('Kids')) ?? []) walk(kid)
  }
  walk(top)
  return pairs
}

/** The attached files, each as `[name, file]`. */
export const listAttached = (pdf) =>
  listNames(pdf, pdf.get(pdf.root.get('Names'))?.get?.('EmbeddedFiles')).filter(([name]) =>
    Buffer.isBuffer(name),
  )

/**
 * The bookmarks as `{ title, place, looks, isOpen, inner }`, where a `place` begins with its page. Those that lead to none
 * of `pages` are left out.
 */
export function listBookmarks(pdf, pages) {
  const { get, root } = pdf
  const places = new Map(
    listNames(pdf, get(root.get('Names'))?.get?.('Dests')).map(([name, place]) => [String(name), place]),
  )
  const older = get(root.get('Dests'))
  const findPlace = (item) => {
    const action = get(item.get('A'))
    let place = get(
      item.get('Dest') ?? (nameOf(get(action?.get?.('S'))) === 'GoTo' ? action.get('D') : undefined),
    )
    if (Buffer.isBuffer(place)) place = get(places.get(String(place)))
    else if (nameOf(place)) place = get(older?.get?.(nameOf(place)))
    if (place instanceof Map) place = get(place.get('D'))
    if (!Array.isArray(place)) return undefined
    const [page, ...rest] = place
    const ref = typeof page === 'number' ? pdf.pages[page]?.ref : page
    return ref instanceof Ref && pages.has(ref.number) ? [ref, ...rest] : undefined
  }
  const seen = new Set()
  const list = (first, depth) => {
    const found = []
    for (let item = get(first); item instanceof Map && !seen.has(item); item = get(item.get('Next'))) {
      seen.add(item)
      const inner = depth < DEEPEST ? list(item.get('First'), depth + 1) : []
      // The bookmark of a chapter whose first page is gone leads to the first part of it that is left.
      const place = findPlace(item) ?? inner[0]?.place
      const looks = ['C', 'F'].flatMap((key) => (item.has(key) ? [[key, get(item.get(key))]] : []))
      if (place)
        found.push({ title: get(item.get('Title')), place, looks, isOpen: get(item.get('Count')) > 0, inner })
    }
    return found
  }
  return list(get(root.get('Outlines'))?.get?.('First'), 0)
}

/** Writes bookmarks with `add`, which answers where an object stands. Answers where their list stands. */
export function writeBookmarks(bookmarks, add) {
  const top = new Map([['Type', new Name('Outlines')]])
  const write = (list, parent, parentRef) => {
    const items = list.map(
      ({ title, place, looks }) =>
        new Map([['Title', title], ['Parent', parentRef], ['Dest', place], ...looks]),
    )
    const refs = items.map(add)
    let shown = list.length
    for (const [index, { inner, isOpen }] of list.entries()) {
      if (index) items[index].set('Prev', refs[index - 1])
      if (refs[index + 1]) items[index].set('Next', refs[index + 1])
      if (!inner.length) continue
      const count = write(inner, items[index], refs[index])
      items[index].set('Count', isOpen ? count : -count)
      if (isOpen) shown += count
    }
    parent.set('First', refs[0]).set('Last', refs.at(-1))
    return shown
  }
  const ref = add(top)
  top.set('Count', write(bookmarks, top, ref))
  return ref
}
