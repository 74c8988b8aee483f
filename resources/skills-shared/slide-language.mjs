/** Gives the texts of slides their direction and their language. */
import { isFromRight, splitFromRight } from './text-language.mjs'
import { find, findAll, findDeep, get, isNamed, textOf, wordsOf } from './xml.mjs'

/**
 * Each text box of a slide gets the direction of its text; in slides that are read from the right, all boxes get this one.
 * `isTurned`: the slide was read from the other side before, so the columns of its tables change their order as well.
 */
export function directSlide(office, part, isRight, isTurned = false) {
  const slide = office.tree(part)
  for (const box of [...findDeep(slide, 'sp'), ...findDeep(slide, 'tc')]) {
    const isOwn = isRight || isFromRight(wordsOf(box), false)
    if (!isOwn && !isTurned) continue
    const isCentred = findSide(office, part, box) === 'ctr'
    for (const paragraph of findDeep(box, 'p')) turn(paragraph, isOwn, isCentred)
  }
  if (isTurned) for (const table of findDeep(slide, 'tbl')) turnTable(table)
}

function turn(paragraph, isRight, isCentred) {
  const { attributes } = settingsOf(paragraph, 'pPr')
  attributes.rtl = isRight ? '1' : '0'
  if (!/^(?:ctr|just)$/.test(attributes.algn ?? (isCentred ? 'ctr' : '')))
    attributes.algn = isRight ? 'r' : 'l'
  for (const text of isRight ? findDeep(paragraph, 't') : [])
    text.children = [splitFromRight(textOf(text)).join('')]
}

/** Turns the order of the columns themselves, since not every program knows tables that are read from the right. */
function turnTable(table) {
  const { attributes } = settingsOf(table, 'tblPr')
  if (attributes.rtl === '1') {
    attributes.rtl = '0'
    return
  }
  const { firstCol = '0', lastCol = '0' } = attributes
  Object.assign(attributes, { firstCol: lastCol, lastCol: firstCol })
  find(table, 'tblGrid')?.children.reverse()
  for (const row of findAll(table, 'tr')) {
    // Joined cells stay in their order: the first of them holds the text.
    const groups = []
    for (const cell of findAll(row, 'tc')) {
      if (get(cell, 'hMerge') && groups.length) groups[0].push(cell)
      else groups.unshift([cell])
    }
    row.children = [...groups.flat(), ...row.children.filter((child) => !isNamed(child, 'tc'))]
  }
}

/** On which side the layout, or the design behind it, puts the text of a shape. */
function findSide(office, part, shape) {
  const place = placeOf(shape)
  if (!place) return undefined
  const related = (from, type) => from && office.relations(from).find((each) => each.type === type)?.target
  const layout = related(part, 'slideLayout')
  const master = related(layout, 'slideMaster')
  const isTitle = /^(?:ctrT|t)itle$/.test(place.type)
  const shapesOf = (name, isMeant) =>
    name ? [...findDeep(office.tree(name), 'sp')].filter((each) => isMeant(placeOf(each) ?? {})) : []
  const lists = [
    shape,
    ...shapesOf(layout, ({ type, idx }) => (place.idx ? idx === place.idx : type === place.type)),
    ...shapesOf(master, ({ type }) => type === (isTitle ? 'title' : 'body')),
  ].map((each) => find(each, 'txBody', 'lstStyle'))
  const usual = master && find(office.tree(master), 'txStyles', isTitle ? 'titleStyle' : 'bodyStyle')
  return [...lists, usual].map((each) => get(find(each, 'lvl1pPr'), 'algn')).find(Boolean)
}

function placeOf(shape) {
  const [mark] = findDeep(find(shape, 'nvSpPr'), 'ph')
  return mark && { type: get(mark, 'type') ?? 'obj', idx: get(mark, 'idx') }
}

function settingsOf(element, name) {
  if (!find(element, name)) element.children.unshift({ name: `a:${name}`, attributes: {}, children: [] })
  return find(element, name)
}

export function nameSlideLanguage(paragraph, language) {
  for (const child of paragraph.children) {
    if (isNamed(child, 'endParaRPr')) child.attributes.lang = language
    else if (findAll(child, 't').length) settingsOf(child, 'rPr').attributes.lang = language
  }
}
