/**
 * Brings all that a Word document shows into the form in which most of its text stands there: runs in paragraphs. Whoever
 * reads it then need not know of right-to-left passages, pinyin above the letters, fields, formulas, forms, text boxes and
 * the signs of symbol fonts, and passes over none of them.
 */
import { basename } from 'node:path'
import { readChoice } from './word-choices.mjs'
import { writeFormula } from './word-formulas.mjs'
import { signOf } from './word-signs.mjs'
import { find, findAll, findDeep, get, isNamed, isSwitchedOn, localName, textOf } from './xml.mjs'

/** Elements that stand around text and only say something about it. */
const AROUND = ['dir', 'bdo', 'smartTag', 'customXml', 'fldSimple']

/** Changes the tree of `part`. */
export function makePlain(office, part) {
  const root = office.tree(part)
  const say = (text) => textLike(root, text)
  const run = (text) => like(root, 'r', [say(text)])

  /** Paragraphs within text boxes are put into `boxes`, and come behind the paragraph that holds the box. */
  const walk = (element, boxes) => {
    element.children = element.children.filter(isElement).flatMap((child) => {
      const name = localName(child)
      switch (name) {
        case 'p': {
          const own = []
          walk(child, own)
          return [child, ...own]
        }
        case 'r':
          child.children = plainRun(child, boxes)
          return [child]
        case 'oMath':
        case 'oMathPara':
          return [run(writeFormula(child))]
        case 'altChunk':
          return [like(root, 'p', [run(`[${basename(targetOf(get(child, 'id')) ?? 'document')}]`)])]
        case 'sdt':
          return unwrap(find(child, 'sdtContent'), boxes)
        case 'AlternateContent':
          return unwrap(bestOf(child), boxes)
        default:
          if (AROUND.includes(name)) return unwrap(child, boxes)
          walk(child, boxes)
          return [child]
      }
    })
  }

  const unwrap = (element, boxes) => {
    if (!element) return []
    walk(element, boxes)
    return element.children.filter((child) => !/Pr$/.test(child.name))
  }

  const plainRun = (run, boxes) => {
    const settings = find(run, 'rPr')
    const font = get(find(settings, 'rFonts'), 'ascii') ?? 'symbol'
    const isHidden = isSwitchedOn(settings, 'vanish')
    const plain = (child) => {
      const name = localName(child)
      if (isHidden && !['fldChar', 'instrText', 'rPr'].includes(name)) return []
      switch (name) {
        case 't':
          return [say(textOf(child).replace(/[\uf020-\uf0ff]/g, (sign) => signOf(font, sign.charCodeAt(0))))]
        case 'sym':
          return [say(signOf(get(child, 'font'), Number.parseInt(get(child, 'char'), 16)))]
        case 'ptab':
          return [like(root, 'tab', [])]
        case 'fldChar': {
          const choice = readChoice(child)
          return choice ? [say(choice), child] : [child]
        }
        case 'ruby':
          return findAll(find(child, 'rubyBase'), 'r')
            .flatMap((base) => plainRun(base, boxes))
            .filter((each) => localName(each) !== 'rPr')
        case 'AlternateContent':
          return bestOf(child).children.filter(isElement).flatMap(plain)
        case 'drawing':
        case 'pict':
        case 'object':
          return plainGraphic(child, boxes)
        default:
          return [child]
      }
    }
    return run.children.filter(isElement).flatMap(plain)
  }

  const targetOf = (id) => office.relations(part).find((relation) => relation.id === id)?.target

  const plainGraphic = (graphic, boxes) => {
    for (const box of findOuter(graphic, 'txbxContent')) {
      walk(box, boxes)
      boxes.push(...box.children)
    }
    const pictures = [...findDeep(graphic, 'pic'), ...findDeep(graphic, 'imagedata')]
    if (!pictures.length) return describeGraphic(graphic).map(say)
    // Readers look for pictures directly in `graphicData`, not in groups of drawings.
    const [place = graphic] = findDeep(graphic, 'graphicData')
    place.children = pictures
    return [graphic]
  }

  /** Describes a drawing that is no picture, such as a chart, by its kind and the texts in it. */
  const describeGraphic = (graphic) => {
    const [data] = [
      ...findDeep(graphic, 'chart'),
      ...findDeep(graphic, 'relIds'),
      ...findDeep(graphic, 'OLEObject'),
    ]
    if (!data) return [...findDeep(graphic, 'textpath')].map((path) => get(path, 'string') ?? '')
    const [label] = findDeep(graphic, 'docPr')
    const target = targetOf(get(data, 'dm') ?? get(data, 'id'))
    const source = target?.endsWith('.xml') && office.has(target) ? office.tree(target) : undefined
    const [title = source] = isNamed(data, 'chart') ? findDeep(source, 'title') : []
    const texts = [...findDeep(title, 'p')]
      .map((each) => [...findDeep(each, 't')].map(textOf).join(''))
      .filter(Boolean)
    const name = get(label, 'descr') || get(label, 'name') || get(data, 'ProgID') || 'Drawing'
    return [`[${[name, texts.join(', ')].filter(Boolean).join(': ')}]`]
  }

  walk(root, [])
}

/** Programs may choose among several forms of the same thing: the newest one, unless there is nothing in it to read. */
function bestOf(element) {
  const forms = [...findAll(element, 'Choice'), ...findAll(element, 'Fallback')]
  const hasContent = (form) => CONTENT.some((name) => !findDeep(form, name).next().done)
  return forms.find(hasContent) ?? { children: [] }
}

const isElement = (node) => typeof node === 'object'

const CONTENT = ['txbxContent', 'pic', 'imagedata', 'chart', 'relIds', 't', 'textpath']

function* findOuter(element, name) {
  for (const child of element.children) {
    if (typeof child === 'string') continue
    if (isNamed(child, name)) yield child
    else yield* findOuter(child, name)
  }
}

/** A new element with the prefix that `neighbour` has. */
export const like = (neighbour, name, children, attributes = {}) => ({
  name: neighbour.name.replace(/[^:]*$/, name),
  attributes,
  children,
})

export const textLike = (neighbour, text) => like(neighbour, 't', [text], { 'xml:space': 'preserve' })
