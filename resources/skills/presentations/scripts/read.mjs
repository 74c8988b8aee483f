/** Shows what a presentation says, slide by slide, as Markdown. */
import { mkdir, writeFile } from 'node:fs/promises'
import { basename, join, resolve } from 'node:path'
import { run, writeResult } from './shared/command-line.mjs'
import { openOffice } from './shared/office-file.mjs'
import { find, findAll, findDeep, get, isNamed, textOf } from './shared/xml.mjs'

const USAGE = `Usage: node read.mjs FILE.pptx
  [--out TEXT.md]      into a file instead of here
  [--pictures FOLDER]  its pictures as files in this folder`

run(
  USAGE,
  { names: ['FILE.pptx'], options: { out: { type: 'string' }, pictures: { type: 'string' } } },
  async (options, [path]) => {
    const office = await openOffice(path, 'pptx')
    // Slides stand in the order of `sldIdLst`, which need not be that of the relations or of the
    // file names, so this map only turns a relationship id into a part.
    const slides = new Map(office.relations(office.main).map(({ id, target }) => [id, target]))
    const list = findAll(find(office.tree(office.main), 'sldIdLst'), 'sldId')
    // The key is found by its ending because a file may bind another prefix than `r` to
    // relationships. The plain `id` of the entry has no colon and does not match.
    const parts = list.map((slide) =>
      slides.get(slide.attributes[Object.keys(slide.attributes).find((name) => name.endsWith(':id'))]),
    )
    const text = `${parts.map((part, index) => readSlide(office, part, index + 1)).join('\n\n')}\n`
    if (options.pictures) await savePictures(office, resolve(options.pictures))
    if (!options.out) return process.stdout.write(text)
    const out = resolve(options.out)
    await writeResult(out, text, options.replace)
    console.log(`Written: ${out} (${parts.length} slides)`)
  },
)

/**
 * Goes by the path in the package, so pictures that only a layout or master uses are saved too.
 * The files keep their base names, which are the ones that `readPicture` puts into the Markdown.
 */
async function savePictures(office, folder) {
  await mkdir(folder, { recursive: true })
  for (const name of office.names().filter((name) => name.startsWith('ppt/media/'))) {
    const target = join(folder, basename(name))
    // The flag `wx` makes writing fail where a file exists, so nothing is overwritten. Only that
    // failure is passed over, with a message on stderr, which keeps it out of the text on stdout;
    // other errors end the run.
    await writeFile(target, office.read(name), { flag: 'wx' }).catch((error) => {
      if (error.code !== 'EEXIST') throw error
      console.error(`${target} was there already and stays as it is.`)
    })
  }
}

function readSlide(office, part, number) {
  const root = office.tree(part)
  const shapes = [...shapesIn(find(root, 'cSld', 'spTree'))]
  // The placeholder mark sits in the first child of a shape, its non-visual properties. A shape
  // without a mark, or with one that names no type, gives no kind and counts as ordinary content.
  const kindOf = (shape) => get([...findDeep(shape.children[0], 'ph')][0], 'type')
  const titleShape = shapes.find((shape) => ['title', 'ctrTitle'].includes(kindOf(shape)))
  // A heading must stay on one line: the paragraphs "- Plan" and "- 2030" become "Plan - 2030".
  const title = titleShape ? readText(titleShape).replace(/^- /, '').replace(/\n/g, ' ') : ''
  const texts = shapes
    .filter((shape) => shape !== titleShape && !['sldNum', 'dt', 'ftr'].includes(kindOf(shape)))
    .map((shape) => {
      if (isNamed(shape, 'pic')) return readPicture(office, part, shape)
      return isNamed(shape, 'graphicFrame') ? readFrame(office, part, shape) : readText(shape)
    })
  const notes = office.relations(part).find(({ type }) => type === 'notesSlide')
  if (notes) {
    const body = [...findDeep(office.tree(notes.target), 'sp')].filter((shape) => kindOf(shape) === 'body')
    // Only dashes at the start of a line go; deeper entries are indented and keep theirs.
    const text = body.map(readText).join('\n').replace(/^- /gm, '').trim()
    if (text) texts.push(`Notes: ${text}`)
  }
  const hidden = get(root, 'show') === '0' ? ' (hidden)' : ''
  return [`## Slide ${number}${hidden}: ${title || '(no title)'}`, ...texts.filter(Boolean)].join('\n\n')
}

/**
 * Walks depth first, so members of a group appear where the group stands. Of alternate content
 * only the first choice is read, since the fallback would show the same thing again.
 */
function* shapesIn(tree) {
  for (const child of tree?.children ?? []) {
    if (isNamed(child, 'grpSp')) yield* shapesIn(child)
    else if (isNamed(child, 'AlternateContent')) yield* shapesIn(find(child, 'Choice'))
    else if (['sp', 'pic', 'graphicFrame'].some((name) => isNamed(child, name))) yield child
  }
}

/**
 * Serves shapes and table cells alike, as both keep their paragraphs in `txBody`.
 */
function readText(shape) {
  const lines = findAll(find(shape, 'txBody'), 'p').map((paragraph) => {
    const text = paragraph.children
      .map((child) =>
        isNamed(child, 'br') ? ' ' : [...findDeep({ children: [child] }, 't')].map(textOf).join(''),
      )
      .join('')
    const settings = find(paragraph, 'pPr')
    const level = Number(get(settings, 'lvl') ?? 0)
    // Each level indents by two spaces, so `lvl="2"` gives four before the dash. A paragraph
    // counts as a list entry unless it carries `buNone` itself; bullets set in a layout or master
    // are not looked up.
    return text.trim() && `${'  '.repeat(level)}${find(settings, 'buNone') ? '' : '- '}${text.trim()}`
  })
  const found = lines.filter(Boolean)
  // A single paragraph is no list, so it loses its dash.
  return found.length === 1 ? found[0].replace(/^\s*- /, '') : found.join('\n')
}

function readPicture(office, part, shape) {
  // Relationship ids hold only within one part, so `part` must be the slide on which the shape
  // stands.
  const id = get([...findDeep(shape, 'blip')][0], 'embed')
  const target = office.relations(part).find((relation) => relation.id === id)?.target ?? ''
  return `![${(get([...findDeep(shape, 'cNvPr')][0], 'descr') ?? '').replace(/\s+/g, ' ')}](${basename(target)})`
}

/**
 * Tries a table, then a chart, then a diagram. Any other frame gives an empty text, which
 * `readSlide` drops.
 */
function readFrame(office, part, shape) {
  const [table] = findDeep(shape, 'tbl')
  if (table) {
    // A line break or a bare `|` in a cell would break the Markdown row.
    const rows = findAll(table, 'tr').map((row) =>
      findAll(row, 'tc').map((cell) => readText(cell).replace(/\n/g, '<br>').replaceAll('|', '\\|')),
    )
    // The columns of texts from the right stand in the order in which they are seen, unless the table says otherwise.
    const heads = findAll(find(table, 'tr'), 'tc').map((cell) => find(cell, 'txBody', 'p', 'pPr'))
    if (heads.every((head) => get(head, 'rtl') === '1') && get(find(table, 'tblPr'), 'rtl') !== '1')
      for (const cells of rows) cells.reverse()
    const line = (cells) => `| ${cells.join(' | ')} |`
    return [
      line(rows[0] ?? []),
      `|${' --- |'.repeat(rows[0]?.length ?? 0)}`,
      ...rows.slice(1).map(line),
    ].join('\n')
  }
  const [chart] = findDeep(shape, 'chart')
  const target = chart && office.relations(part).find(({ id }) => id === get(chart, 'id'))?.target
  if (target && office.has(target)) return readChart(office.tree(target))
  // A diagram keeps its words in a data part of its own, named by `dm`. They come out as a flat
  // list, without their hierarchy.
  const [diagram] = findDeep(shape, 'relIds')
  const data = diagram && office.relations(part).find(({ id }) => id === get(diagram, 'dm'))?.target
  if (!data || !office.has(data)) return ''
  return [...findDeep(office.tree(data), 'p')]
    .map((paragraph) => [...findDeep(paragraph, 't')].map(textOf).join('').trim())
    .filter(Boolean)
    .map((text) => `- ${text}`)
    .join('\n')
}

/** The figures that a chart shows, from the copy that it keeps of them. */
function readChart(root) {
  const points = (element) => [...findDeep(element, 'pt')].map((point) => textOf(find(point, 'v')))
  const series = [...findDeep(root, 'ser')].map((each) => {
    const [names, values] = [points(find(each, 'cat')), points(find(each, 'val'))]
    // Names and values are paired by position: Q1, Q2 with 3, 5 gives "Q1 3, Q2 5".
    const figures = values
      .map((value, index) => (names[index] ? `${names[index]} ${value}` : value))
      .join(', ')
    return `- ${points(find(each, 'tx')).join(' ') || 'Values'}: ${figures}`
  })
  return ['Chart:', ...series].join('\n')
}
