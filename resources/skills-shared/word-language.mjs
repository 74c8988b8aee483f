/** Gives the texts of Word documents their direction and their language. */
import { isFromRight, splitFromRight } from './text-language.mjs'
import { find, findDeep, get, isNamed, isSwitchedOn, textOf, wordsOf } from './xml.mjs'

const make = (name, attributes = {}, children = []) => ({ name: `w:${name}`, attributes, children })

/**
 * Each paragraph below `root` gets the direction of its text, a table or list that of all its texts. `around` is the
 * direction of the whole, which parts without words take.
 */
export function directTexts(root, around) {
  for (const box of [root, ...findDeep(root, 'txbxContent')]) directBlocks(box, around)
  // In sections that are read from the right, the first column of text is at the right.
  for (const section of findDeep(root, 'sectPr'))
    if (around || find(section, 'bidi')) put(section, 'sectPr', 'bidi', around ? {} : { 'w:val': '0' })
}

function directBlocks(root, around) {
  let list
  for (const [index, child] of root.children.entries()) {
    // Lines of a program are read from the left everywhere.
    if (typeof child === 'string' || get(find(child, 'pPr', 'pStyle'), 'val') === 'SourceCode') continue
    if (!isNamed(child, 'p')) {
      if (isNamed(child, 'tbl')) directTable(child, around)
      else directBlocks(child, around)
      list = undefined
    } else if (isEntry(child)) {
      if (list === undefined) {
        const end = root.children.findIndex((each, place) => place > index && !isEntry(each))
        const entries = root.children.slice(index, end < 0 ? undefined : end)
        list = isFromRight(entries.map(wordsOf).join(' '), around)
      }
      turn(child, list)
    } else {
      list = undefined
      const isRight = isFromRight(wordsOf(child), around)
      turn(child, isRight)
      // A name or an address among texts from the right stands at the right as well.
      if (around && !isRight) moveRight(child, isRight)
    }
  }
}

const isEntry = (element) => isNamed(element, 'p') && find(element, 'pPr', 'numPr') !== undefined

function directTable(table, around) {
  const isRight = isFromRight(wordsOf(table), around)
  if (isSwitchedOn(find(table, 'tblPr'), 'bidiVisual') !== isRight)
    set(table, 'tblPr', 'bidiVisual', isRight ? {} : { 'w:val': '0' })
  for (const paragraph of findDeep(table, 'p')) {
    const isOwn = isFromRight(wordsOf(paragraph), isRight)
    turn(paragraph, isOwn)
    // Figures in a table are aligned at the right, by their last digit, whichever way the table is read.
    if (isRight || isOwn) moveRight(paragraph, isOwn)
  }
}

/**
 * Puts a paragraph at the right. If it is read from the right, programs call this side "left", since its text begins there.
 */
function moveRight(paragraph, isFromRight) {
  if (!['center', 'both'].includes(get(find(paragraph, 'pPr', 'jc'), 'val')))
    set(paragraph, 'pPr', 'jc', { 'w:val': isFromRight ? 'left' : 'right' })
}

/** The settings of each element in the order in which they have to stand: programs refuse another one. */
const ORDER = {
  tblPr: 'tblStyle tblpPr tblOverlap bidiVisual tblStyleRowBandSize tblStyleColBandSize tblW jc',
  pPr: 'pStyle keepNext keepLines pageBreakBefore framePr widowControl numPr suppressLineNumbers pBdr shd tabs suppressAutoHyphens kinsoku wordWrap overflowPunct topLinePunct autoSpaceDE autoSpaceDN bidi adjustRightInd snapToGrid spacing ind contextualSpacing mirrorIndents suppressOverlap jc',
  rPr: 'rStyle rFonts b bCs i iCs caps smallCaps strike dstrike outline shadow emboss imprint noProof snapToGrid vanish webHidden color spacing w kern position sz szCs highlight u effect bdr shd fitText vertAlign rtl cs em lang',
  sectPr:
    'headerReference footerReference footnotePr endnotePr type pgSz pgMar paperSrc pgBorders lnNumType pgNumType cols formProt vAlign noEndnote titlePg textDirection bidi',
}

/** Sets one of the settings of an element, which are in its child `kind`. */
function set(element, kind, name, attributes = {}) {
  let settings = find(element, kind)
  if (!settings) {
    settings = make(kind)
    element.children.unshift(settings)
  }
  put(settings, kind, name, attributes)
}

function put(settings, kind, name, attributes = {}) {
  const order = ORDER[kind].split(' ')
  const before = order.slice(0, order.indexOf(name))
  settings.children = settings.children.filter((child) => !isNamed(child, name))
  const place = settings.children.findLastIndex((child) => before.some((each) => isNamed(child, each)))
  settings.children.splice(place + 1, 0, make(name, attributes))
}

/**
 * Sets the direction of a paragraph. Those that are read from the left and always were stay untouched: most documents have
 * no others.
 */
function turn(paragraph, isRight) {
  if (!isRight && !isSwitchedOn(find(paragraph, 'pPr'), 'bidi')) return
  set(paragraph, 'pPr', 'bidi', isRight ? {} : { 'w:val': '0' })
  turnRuns(paragraph, isRight)
}

/** In a text from the right, what is read from the left has to stand in runs of its own. */
function turnRuns(element, isRight) {
  element.children = element.children.flatMap((child) => {
    // The runs of a formula are of another kind, without a direction.
    if (typeof child === 'string' || isNamed(child, 'p') || isNamed(child, 'oMath')) return child
    const settings = find(child, 'rPr')
    if (!isNamed(child, 'r')) turnRuns(child, isRight)
    else if (settings) {
      keepLooks(settings)
      settings.children = settings.children.filter((each) => !isNamed(each, 'rtl'))
    }
    if (!isNamed(child, 'r') || !isRight) return child
    const copy = (content) => ({
      ...child,
      children: [...structuredClone(settings ? [settings] : []), content],
    })
    return child.children
      .filter((each) => each !== settings)
      .flatMap((content) => {
        if (!isNamed(content, 't')) return copy(content)
        return splitFromRight(textOf(content)).flatMap((text, index) => {
          if (!text) return []
          const run = copy({ ...content, attributes: { 'xml:space': 'preserve' }, children: [text] })
          if (index % 2 === 0) set(run, 'rPr', 'rtl')
          return run
        })
      })
  })
}

/** Runs have two settings each for size, bold and italic, one for each direction: both get the one that was seen. */
function keepLooks(settings) {
  const isRight = isSwitchedOn(settings, 'rtl')
  for (const [usual, own] of [
    ['b', 'bCs'],
    ['i', 'iCs'],
    ['sz', 'szCs'],
  ]) {
    const [seen, other] = isRight ? [own, usual] : [usual, own]
    const look = find(settings, seen)
    if (look) put(settings, 'rPr', other, look.attributes)
    else settings.children = settings.children.filter((each) => !isNamed(each, other))
  }
}

/** The attribute in which Word keeps a language, by its script; those of all other scripts are in `bidi`. */
const KINDS = {
  Latn: 'val',
  Cyrl: 'val',
  Grek: 'val',
  Hans: 'eastAsia',
  Hant: 'eastAsia',
  Jpan: 'eastAsia',
  Kore: 'eastAsia',
}

export function nameLanguage(root, language) {
  const kind = KINDS[new Intl.Locale(language).maximize().script] ?? 'bidi'
  const inFormulas = new Set([...findDeep(root, 'oMath')].flatMap((each) => [...findDeep(each, 'r')]))
  for (const run of findDeep(root, 'r')) {
    if (inFormulas.has(run)) continue
    const { attributes = {} } = find(run, 'rPr', 'lang') ?? {}
    set(run, 'rPr', 'lang', { ...attributes, [`w:${kind}`]: language })
  }
}
