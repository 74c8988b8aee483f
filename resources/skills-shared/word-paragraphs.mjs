/** What the paragraphs of a Word document are: headings, entries of lists, and the numbers before them. */
import { createNumbers } from './word-numbers.mjs'
import { find, findAll, findDeep, get, textOf } from './xml.mjs'

/**
 * Answers a function that looks through a part of the document, and gives `{ style, heading, label, depth }` for each of
 * its paragraphs: the name of its style, the level of a heading, and for an entry of a list what stands before it and in
 * how many others it lies.
 */
export function createParagraphs(office) {
  const treeOf = (type) => {
    const part = office.relations(office.main).find((relation) => relation.type === type)?.target
    return part && office.has(part) ? office.tree(part) : undefined
  }
  const styles = new Map(findAll(treeOf('styles'), 'style').map((style) => [get(style, 'styleId'), style]))
  const nameOf = (id) => get(find(styles.get(id), 'name'), 'val')?.toLowerCase() ?? ''

  /** What `look` finds in a style, or else in the nearest of those that it is based on. */
  const inherit = (id, look) => {
    for (let count = 0; id && count < 20; count += 1) {
      const style = styles.get(id)
      const found = style && look(style, id)
      if (found !== undefined) return found
      id = get(find(style, 'basedOn'), 'val')
    }
    return undefined
  }
  const listOfStyle = (id) => get(find(styles.get(id), 'pPr', 'numPr', 'numId'), 'val')
  const numbers = createNumbers(treeOf('numbering'), listOfStyle)

  // A document with a title above its headings has them one level lower.
  const hasTitle = [...findDeep(office.tree(office.main), 'pStyle')].some(
    (style) => nameOf(get(style, 'val')) === 'title',
  )

  const headingOf = (settings, style) => {
    if (nameOf(style) === 'title') return 1
    const level =
      get(find(settings, 'outlineLvl'), 'val') ??
      inherit(style, (each, id) => {
        const heading = nameOf(id).match(/^heading (\d)/)
        return heading ? String(heading[1] - 1) : get(find(each, 'pPr', 'outlineLvl'), 'val')
      })
    return level !== undefined && Number(level) < 9
      ? Math.min(6, Number(level) + (hasTitle ? 2 : 1))
      : undefined
  }

  /** The list in which a paragraph stands, and its level there. */
  const placeOf = (settings, style) => {
    const own = find(settings, 'numPr')
    const ofStyle = inherit(style, (each, id) => {
      const list = find(each, 'pPr', 'numPr')
      return list && { list, id }
    })
    const id = get(find(own, 'numId') ?? find(ofStyle?.list, 'numId'), 'val')
    if (!id || id === '0') return undefined
    const level =
      get(find(own, 'ilvl'), 'val') ??
      (ofStyle && numbers.levelOfStyle(id, ofStyle.id)) ??
      get(find(ofStyle?.list, 'ilvl'), 'val')
    return { id, level: Number(level ?? 0) }
  }

  return (root) => {
    const found = new Map()
    /** The levels of the list entries in which the next paragraph lies. */
    let around = []
    for (const paragraph of findDeep(root, 'p')) {
      const settings = find(paragraph, 'pPr')
      const id = get(find(settings, 'pStyle'), 'val')
      const place = placeOf(settings, id)
      const heading = headingOf(settings, id)
      // A paragraph whose end was deleted is one with the next, which gets the number.
      const isOpen = find(settings, 'rPr', 'del') !== undefined
      const label = place && !isOpen ? numbers.next(place.id, place.level) : undefined
      if (place && !heading) around = around.filter((level) => level < place.level)
      else if (textOf(paragraph).trim()) around = []
      found.set(paragraph, { style: nameOf(id), heading, label, depth: around.length })
      if (place && !heading) around.push(place.level)
    }
    return found
  }
}
