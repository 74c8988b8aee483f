/** The paragraphs of an office file, each split into the texts that look different. */
import { readChoice, writeChoice } from './word-choices.mjs'
import { find, findAll, findDeep, get, isNamed, textOf, writeXml } from './xml.mjs'

const PARTS = {
  docx: /^word\/(?:document|header\d*|footer\d*|footnotes|endnotes|comments|diagrams\/data\d*)\.xml$/,
  pptx: /^ppt\/(?:slides|notesSlides)\/[^/]+\.xml$|^ppt\/diagrams\/data\d*\.xml$/,
  xlsx: /^xl\/(?:sharedStrings|(?:worksheets|drawings)\/[^/]+)\.xml$/,
}

export function listTexts(office, kind) {
  const parts = office.names().filter((name) => PARTS[kind].test(name))
  const texts = parts.toSorted(byNumber).flatMap((part) => {
    // Sheets are only read if they hold texts themselves, as those of some programs do. The others are large, and their
    // texts stand elsewhere.
    if (part.includes('worksheets') && !office.read(part).includes('inlineStr')) return []
    const root = office.tree(part)
    const isOfCells = kind === 'xlsx' && !part.includes('drawings')
    const paragraphs = isOfCells
      ? [...findAll(root, 'si'), ...findDeep(root, 'is')]
      : [...findDeep(root, 'p')]
    const free = new Set([...findDeep(root, 'tc')].filter(isFree).map((cell) => [...findDeep(cell, 'p')][0]))
    const controls = findControls(root)
    const copies = new Set(listCopies(root).map(({ copy }) => copy))
    return paragraphs.flatMap((paragraph, index) => {
      if (copies.has(paragraph)) return []
      const groups = groupRuns(paragraph)
      for (const group of groups) group.control = controls.get(group.nodes[0])
      const isEmpty = !groups.some(({ text }) => text.trim())
      // A place to be filled in is a text of blanks, or an empty cell, which gets an empty text here.
      if (isEmpty && !groups.length && free.has(paragraph)) groups.push(newGroup(paragraph))
      const used = isEmpty ? groups.slice(0, 1) : groups
      const key = `${part.replace(/^\w+\/|\.xml$/g, '')} ${index + 1}`
      if (!used.length) return []
      return [{ key, pieces: used.map(({ text }) => text), groups: used, isEmpty, part, paragraph }]
    })
  })
  return [...texts, ...(office.has('word/numbering.xml') ? listNumbering(office) : [])]
}

function isFree(cell) {
  // Of joined cells only the first shows its text.
  const joined = find(cell, 'tcPr', 'vMerge')
  const isHidden = get(cell, 'hMerge') || get(cell, 'vMerge') || (joined && get(joined, 'val') !== 'restart')
  return !isHidden && ![...findDeep(cell, 't')].some((text) => textOf(text).trim())
}

/** A text for an empty paragraph, in the looks that the paragraph has ready for it. */
function newGroup(paragraph) {
  const prefix = paragraph.name.slice(0, -1)
  const write = (text) => {
    const end = find(paragraph, 'endParaRPr')
    const look = end ?? find(paragraph, 'pPr', 'rPr')
    const node = { name: `${prefix}t`, attributes: end ? {} : { 'xml:space': 'preserve' }, children: [] }
    const run = { name: `${prefix}r`, attributes: {}, children: [node] }
    if (look) {
      // Some programs make the line of an empty cell too small to read.
      const isTiny = (child) => /^\w+:szC?s?$/.test(child.name) && Number(get(child, 'val')) < 12
      const children = structuredClone(look.children).filter((child) => !isTiny(child))
      run.children.unshift({ ...look, name: `${prefix}rPr`, children })
    }
    paragraph.children.splice(end ? paragraph.children.indexOf(end) : paragraph.children.length, 0, run)
    writeLines(node, run, paragraph, text)
  }
  return { text: '', write }
}

/** The fields of a form that show what to type there, or a box to tick, each by the elements of its text. */
function findControls(root) {
  const controls = new Map()
  for (const control of findDeep(root, 'sdt')) {
    const settings = find(control, 'sdtPr')
    if (!find(settings, 'showingPlcHdr') && !find(settings, 'checkbox')) continue
    for (const text of findDeep(control, 't')) controls.set(text, control)
  }
  return controls
}

/** Marks a field as filled in: otherwise its text stays grey, and vanishes when somebody clicks on it. */
function settleControl(control, text) {
  const settings = find(control, 'sdtPr')
  settings.children = settings.children.filter((child) => !isNamed(child, 'showingPlcHdr'))
  const ticked = find(settings, 'checkbox', 'checked')
  if (ticked) ticked.attributes['w14:val'] = /[☒☑✓✔✗✘]/.test(text) ? '1' : '0'
  for (const look of findDeep(control, 'rPr')) {
    look.children = look.children.filter(
      (child) => !isNamed(child, 'rStyle') || !/placeholder/i.test(get(child, 'val') ?? ''),
    )
  }
}

const CHINESE = /\p{Script=Han}/u

/** The words around automatic numbers, such as "第%1条". */
function listNumbering(office) {
  const levels = [...findDeep(office.tree('word/numbering.xml'), 'lvl')]
  return levels.flatMap((level, index) => {
    const mark = find(level, 'lvlText')
    const text = get(mark, 'val') ?? ''
    // The round bullets of many documents are the letter "o", and signs of other fonts are letters, too.
    const isBullet = text.length === 1 && get(find(level, 'numFmt'), 'val') === 'bullet'
    if (isBullet || !/\p{L}/u.test(text.replace(/%\d/g, ''))) return []
    const write = (value) => {
      mark.attributes['w:val'] = value
      const format = find(level, 'numFmt')
      const isChinese = /chinese|ideograph|japanese/i.test(get(format, 'val') ?? '')
      if (isChinese && !CHINESE.test(value)) format.attributes['w:val'] = 'decimal'
    }
    return [{ key: `numbering ${index + 1}`, pieces: [text], groups: [{ text, write }] }]
  })
}

const byNumber = (one, other) => one.localeCompare(other, 'en', { numeric: true })

/** Elements between two texts that have to stay there, such as the tabs of a header in three parts. */
const BETWEEN =
  'br cr tab ptab drawing pict object sym fldChar footnoteReference endnoteReference noBreakHyphen softHyphen'.split(
    ' ',
  )

/** Whether an element shows between two texts, as all of `BETWEEN` do but a hyphen that only shows at the end of a line. */
export const partsWords = (element) =>
  BETWEEN.some((name) => isNamed(element, name)) && !isNamed(element, 'softHyphen')

/** Joins texts that look alike: programs split them without need, at each correction and each change of the language. */
function groupRuns(paragraph) {
  const groups = []
  let last
  /** Whether something is seen between the last text and the next one. */
  let isApart = false
  /** The link or tracked insertion around a text, which is not joined with texts outside of it. */
  let owner
  const walk = (element, parent) => {
    for (const child of element.children) {
      if (typeof child === 'string') continue
      if (isNamed(child, 't')) {
        const look = lookOf(element)
        if (!last || last.look !== look || last.owner !== owner) {
          last = { look, owner, nodes: [], run: element, parent, text: '', isApart }
          groups.push(last)
          isApart = false
        }
        last.nodes.push(child)
        last.text += textOf(child)
      } else if (isNamed(child, 'fldChar') && readChoice(child) !== undefined) {
        groups.push({ nodes: [], text: readChoice(child), write: (text) => writeChoice(child, text) })
        last = undefined
      } else if (BETWEEN.some((name) => isNamed(child, name))) {
        last = undefined
        isApart ||= partsWords(child)
      } else if (
        isNamed(child, 'p') ||
        ['del', 'fld', 'fldSimple', 'rPh', 'AlternateContent', 'txbxContent'].some((name) =>
          isNamed(child, name),
        )
      ) {
        // A text box has paragraphs of its own; fields write their text themselves.
        last = undefined
      } else {
        const outer = owner
        if (isNamed(child, 'hyperlink') || isNamed(child, 'ins')) owner = child
        walk(child, element)
        owner = outer
      }
    }
  }
  walk(paragraph)
  return groups
}

const INVISIBLE = ['lang', 'noProof', 'bCs', 'iCs', 'szCs', 'rtl']
const INVISIBLE_VALUES = ['lang', 'altLang', 'dirty', 'err', 'smtClean', 'noProof']

function lookOf(run) {
  const settings = find(run, 'rPr')
  if (!settings) return ''
  const attributes = Object.fromEntries(
    Object.entries(settings.attributes).filter(([name]) => !INVISIBLE_VALUES.includes(name)),
  )
  const children = settings.children.filter((child) => !INVISIBLE.some((name) => isNamed(child, name)))
  return children.length || Object.keys(attributes).length
    ? writeXml({ name: 'look', attributes, children })
    : ''
}

/**
 * A diagram keeps a drawing of itself, which programs show in place of its texts until somebody changes these by hand.
 * `changed`: what the diagrams said and say now, `{ old, pieces }` each.
 */
export function redrawDiagrams(office, changed) {
  for (const part of office.names().filter((name) => /\/diagrams\/drawing\d*\.xml$/.test(name))) {
    for (const paragraph of findDeep(office.tree(part), 'p')) {
      const groups = groupRuns(paragraph)
      const text = groups.map((group) => group.text).join('')
      const [found, other] = changed.filter(({ old }) => old === text)
      if (!groups.length || !found) continue
      changeCopy(groups, found.pieces)
      if (other) changed.splice(changed.indexOf(found), 1)
    }
  }
}

/** Text boxes stand in a file a second time, for programs from before 2010. `texts`: what `listTexts` gave, with what is new. */
export function renewCopies(office, kind, texts) {
  const known = new Map(texts.map(({ paragraph, pieces }) => [paragraph, pieces]))
  for (const part of office.names().filter((name) => PARTS[kind].test(name))) {
    if (!office.read(part).includes('AlternateContent')) continue
    for (const { shown, copy } of listCopies(office.tree(part)))
      changeCopy(groupRuns(copy), known.get(shown) ?? [])
  }
}

/** Paragraphs that are shown, each with its copy for older programs. */
function listCopies(root) {
  return [...findDeep(root, 'AlternateContent')].flatMap((each) => {
    const [shown, copies] = ['Choice', 'Fallback'].map((name) => [...findDeep(find(each, name), 'p')])
    return shown.length === copies.length
      ? shown.map((paragraph, index) => ({ shown: paragraph, copy: copies[index] }))
      : []
  })
}

function changeCopy(groups, pieces) {
  const isAlike = pieces.length === groups.length
  changeText({ groups }, isAlike ? pieces : groups.map((_, index) => (index ? '' : pieces.join(''))))
}

/** A line break is an element: in Word beside the text `node`, in slides beside its run. Cells have it within their text. */
export function writeLines(node, run, parent, text) {
  const isSlide = node.name === 'a:t'
  const [first, ...others] = isSlide || node.name === 'w:t' ? text.split(/\r?\n/) : [text]
  node.children = [first]
  const added = others.flatMap((line) => {
    const next = line ? [{ ...node, children: [line] }] : []
    if (!isSlide) return [{ name: 'w:br', attributes: {}, children: [] }, ...next]
    const looks = () => structuredClone(findAll(run, 'rPr'))
    return [
      { name: 'a:br', attributes: {}, children: looks() },
      ...next.map((each) => ({ ...run, children: [...looks(), each] })),
    ]
  })
  const [{ children }, before] = isSlide ? [parent, run] : [run, node]
  children.splice(children.indexOf(before) + 1, 0, ...added)
}

export function changeText(text, pieces) {
  for (const [index, group] of text.groups.entries()) {
    const { nodes: [first, ...others] = [], run, parent } = group
    if (pieces[index] === group.text) continue
    group.text = pieces[index]
    if (group.control) settleControl(group.control, pieces[index])
    if (group.write) {
      group.write(pieces[index])
      continue
    }
    // Without this attribute, blanks at the edges are lost. Slides always keep them, and don't know it.
    if (!first.name.startsWith('a:')) first.attributes['xml:space'] = 'preserve'
    for (const node of others) node.children = []
    writeLines(first, run, parent, pieces[index])
  }
  text.pieces = pieces
}
