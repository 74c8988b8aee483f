/** Puts slides into a presentation. What has a place in its layouts goes there, so that the user can go on with it. */
import { findNotes, plainText } from './shared/markdown.mjs'
import { readPicture } from './shared/picture-file.mjs'
import { directSlide, nameSlideLanguage } from './shared/slide-language.mjs'
import { escapeXml, find, findDeep, get, writeXml } from './shared/xml.mjs'
import { addNotesMaster, emptySlide, partType } from './slide-master.mjs'

const EMU_PER_POINT = 12700
const GAP = 360000
const LEAST_SCALE = 62
/** Named in each cell of a table, since cells do not take the typeface of the design by themselves. */
const THEME_FONT = '<a:latin typeface="+mn-lt"/><a:ea typeface="+mn-ea"/>'
const SOURCE_SIZE = 12
/** In percent, like `LEAST_SCALE`: a slide with few words gets larger letters, unless a template sets their size. */
const MOST_SCALE = 146

/** `isRight` says that most of the text is read from the right. */
export function createDeck(office, folder, { hasTemplate = false, isRight = false, language } = {}) {
  const book = office.tree(office.main)
  const problems = []
  let count = 0
  const used = layoutsInUse(office)
  const masterOf = (layout) => office.relations(layout).find(({ type }) => type === 'slideMaster')?.target
  const home = mostFrequent(used.map(masterOf))
  clear(office, book)
  const masters = office.relations(office.main).filter(({ type }) => type === 'slideMaster')
  const known = masters.flatMap(({ target }) =>
    office.relations(target).filter(({ type }) => type === 'slideLayout'),
  )
  const layouts = [...new Set([...used, ...known.map(({ target }) => target)])].map((part) => ({
    part,
    type: get(office.tree(part), 'type'),
    places: readPlaces(office, part),
  }))
  // A template may hold several designs, which do not go together. The one that most of its own slides have is used.
  const own = layouts.filter(({ part }) => masterOf(part) === (home ?? masters[0]?.target))

  /** The layout of one of these types, else the nearest that a template has. */
  const chooseLayout = (...types) => {
    const choose = (some) => {
      const usable = some.filter(({ type, places }) => type !== 'title' && places.title && places.body)
      return (
        types.map((type) => some.find((layout) => layout.type === type)).find(Boolean) ??
        usable.find(({ places }) => places.isCover === (types[0] === 'title')) ??
        usable[0]
      )
    }
    return choose(own) ?? choose(layouts) ?? layouts[0]
  }

  /** A text that has no place of its own in the layout looks like those that have one. */
  const master = office
    .relations(chooseLayout('obj', 'tx').part)
    .find(({ type }) => type === 'slideMaster')?.target
  const looks = (find(office.tree(master), 'txStyles', 'bodyStyle')?.children ?? [])
    .filter((child) => /lvl\dpPr$/.test(child.name))
    .map(writeXml)
    .join('')

  const link = (slide, address) => office.relate(slide, 'hyperlink', address, true)

  function runs(slide, content, settings = '', ownFont = '') {
    return content
      .map((piece) => {
        if (piece.isBreak) return '<a:br/>'
        if (piece.picture) return ''
        const marks = `${piece.bold ? ' b="1"' : ''}${piece.italic ? ' i="1"' : ''}${piece.strike ? ' strike="sngStrike"' : ''}`
        const font = piece.code ? '<a:latin typeface="Consolas"/>' : ownFont
        const target =
          piece.link && !piece.link.startsWith('#') ? `<a:hlinkClick r:id="${link(slide, piece.link)}"/>` : ''
        return `<a:r><a:rPr${settings}${marks} dirty="0">${font}${target}</a:rPr><a:t>${escapeXml(piece.text)}</a:t></a:r>`
      })
      .join('')
  }

  /** Lines of a text box: `{ content, level, number, isCode, isHeading }`, where a level of 0 is a paragraph. */
  const paragraphs = (slide, lines, scale = 100) =>
    lines
      .map(({ content, level, number, isCode, isHeading }) => {
        const bullet = number
          ? `<a:buFont typeface="+mj-lt"/><a:buAutoNum type="arabicPeriod"${number > 1 ? ` startAt="${number}"` : ''}/>`
          : ''
        const depth = Math.min(4, Math.max(0, level - 1))
        // Numbers before the entries of a list need more room than dots.
        const plain = number
          ? ` marL="${(depth + 1) * 430_000}" indent="-430000"`
          : level
            ? ''
            : ' marL="0" indent="0"'
        const none = level ? bullet : '<a:buNone/>'
        const text = isCode
          ? [{ ...content[0], code: true }]
          : isHeading
            ? content.map((each) => ({ ...each, bold: true }))
            : content
        const size = scale > 100 ? ` sz="${Math.round((SIZES[level] ?? 16) * scale)}"` : ''
        return `<a:p><a:pPr lvl="${depth}"${plain}>${none}</a:pPr>${runs(slide, text, size)}</a:p>`
      })
      .join('')

  const shape = (id, name, kind, place, text, { scale = 100, isMiddle = false } = {}) => {
    const fit =
      scale < 100 ? `<a:normAutofit fontScale="${scale}000" lnSpcReduction="10000"/>` : '<a:normAutofit/>'
    const where = kind ? `<p:nvPr><p:ph ${kind}/></p:nvPr>` : '<p:nvPr/>'
    const form = place
      ? `${frame(place)}${kind ? '' : '<a:prstGeom prst="rect"><a:avLst/></a:prstGeom>'}`
      : ''
    return `<p:sp><p:nvSpPr><p:cNvPr id="${id}" name="${name}"/><p:cNvSpPr${kind ? '><a:spLocks noGrp="1"/></p:cNvSpPr>' : ' txBox="1"/>'}${where}</p:nvSpPr><p:spPr>${form}</p:spPr><p:txBody><a:bodyPr${isMiddle ? ' anchor="ctr"' : ''}>${fit}</a:bodyPr><a:lstStyle>${kind ? '' : looks}</a:lstStyle>${text || '<a:p><a:endParaRPr/></a:p>'}</p:txBody></p:sp>`
  }

  async function drawPicture(slide, id, { picture, alt }, [x, y, width, height]) {
    const file = await readPicture(picture, folder)
    let number = 1
    while (office.has(`ppt/media/added${number}.${file.type}`)) number += 1
    const name = `ppt/media/added${number}.${file.type}`
    office.write(name, file.bytes)
    office.declareEnding(file.type, file.mediaType)
    const scale = Math.min(width / file.width, height / file.height, EMU_PER_POINT * 2.5)
    const [across, down] = [Math.round(file.width * scale), Math.round(file.height * scale)]
    const place = [x + Math.round((width - across) / 2), y + Math.round((height - down) / 2), across, down]
    return `<p:pic><p:nvPicPr><p:cNvPr id="${id}" name="Picture ${id}" descr="${escapeXml(alt)}"/><p:cNvPicPr><a:picLocks noChangeAspect="1"/></p:cNvPicPr><p:nvPr/></p:nvPicPr><p:blipFill><a:blip r:embed="${office.relate(slide, 'image', name)}"/><a:stretch><a:fillRect/></a:stretch></p:blipFill><p:spPr>${frame(place)}<a:prstGeom prst="rect"><a:avLst/></a:prstGeom></p:spPr></p:pic>`
  }

  function drawTable(slide, id, table, [x, y, width, height], title) {
    // Not every program knows tables that are read from the right.
    const inOrder = (cells) => (isRight ? cells.toReversed() : cells)
    const [rows, sides] = [table.rows.map(inOrder), inOrder(table.sides)]
    const weights = sides.map((_, column) =>
      Math.min(45, 4 + Math.max(4, ...rows.map((row) => measure(plainText(row[column]))))),
    )
    const total = weights.reduce((sum, weight) => sum + weight, 0)
    const widths = weights.map((weight) => Math.round((weight / total) * width))
    const sizes = [24, 20, 18, 16, 14, 12, 11]
    const heightAt = (size) =>
      rows.reduce((sum, row) => {
        const lines = row.map((cell, column) =>
          countLines(plainText(cell), widths[column] / EMU_PER_POINT - 14, size),
        )
        return sum + Math.max(...lines) * size * 1.2 + size * 0.7
      }, 0) * EMU_PER_POINT
    const size = sizes.find((each) => heightAt(each) <= height) ?? 11
    if (heightAt(size) > height)
      tooMuch(title, 'Its table is too long. Show the rows that matter, or spread them over two slides')
    // The second background colour of a template may be black, so a darker shade of the first one is used.
    const shade = hasTemplate
      ? '<a:solidFill><a:schemeClr val="bg1"><a:lumMod val="92000"/></a:schemeClr></a:solidFill>'
      : '<a:solidFill><a:schemeClr val="bg2"/></a:solidFill>'
    const line = (side) => `<a:${side} w="9525">${shade}</a:${side}>`
    const cell = (content, column, isHead) =>
      `<a:tc><a:txBody><a:bodyPr/><a:lstStyle/><a:p><a:pPr algn="${{ left: 'l', right: 'r', center: 'ctr' }[sides[column]]}"/>${runs(slide, isHead ? content.map((each) => ({ ...each, bold: true })) : content, ` sz="${size}00"`, THEME_FONT)}</a:p></a:txBody><a:tcPr marT="45720" marB="45720" anchor="ctr">${line('lnB')}${isHead ? shade : '<a:noFill/>'}</a:tcPr></a:tc>`
    const lines = rows.map(
      (row, index) =>
        `<a:tr h="${Math.round(size * 1.9 * EMU_PER_POINT)}">${row.map((content, column) => cell(content, column, index === 0)).join('')}</a:tr>`,
    )
    const drawn = `<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id="${id}" name="Table ${id}"/><p:cNvGraphicFramePr><a:graphicFrameLocks noGrp="1"/></p:cNvGraphicFramePr><p:nvPr/></p:nvGraphicFramePr>${frame([x, y, width, Math.round(heightAt(size))]).replaceAll('a:xfrm', 'p:xfrm')}<a:graphic><a:graphicData uri="http://schemas.openxmlformats.org/drawingml/2006/table"><a:tbl><a:tblPr firstRow="1"/><a:tblGrid>${widths.map((each) => `<a:gridCol w="${each}"/>`).join('')}</a:tblGrid>${lines.join('')}</a:tbl></a:graphicData></a:graphic></p:graphicFrame>`
    return { drawn, used: heightAt(size) }
  }

  const tooMuch = (title, advice) => problems.push(`Slide ${count} "${plainText(title)}": ${advice}.`)

  /** Fills one column with texts, tables and pictures below each other, each with its share of the height. */
  async function fill(slide, { heading, blocks }, area, { title, isOnly, hasPlace, body, firstId, most }) {
    const parts = []
    if (heading) parts.push({ lines: [{ content: heading, level: 0, isHeading: true }] })
    for (const block of blocks) {
      const pictures = (block.content ?? []).filter(({ picture }) => picture)
      const lines = block.type === 'table' ? [] : toLines(block)
      if (lines.length && parts.at(-1)?.lines) parts.at(-1).lines.push(...lines)
      else if (lines.length) parts.push({ lines })
      if (block.type === 'table') parts.push({ table: block })
      parts.push(...pictures.map((picture) => ({ picture })))
    }
    const texts = parts.filter(({ lines }) => lines)
    const others = parts.length - texts.length
    // A single text and a single picture stand side by side.
    const isBeside = isOnly && texts.length === 1 && others === 1 && parts.some(({ picture }) => picture)
    const [x, y, width, height] = area
    const half = Math.round((width - GAP) / 2)
    const needs = parts.map(({ lines }) => (lines ? heightOf(lines, width, 1) + 8 * EMU_PER_POINT : 0))
    const text = needs.reduce((sum, need) => sum + need, 0)
    const left = height - Math.min(text, others ? height * 0.45 : height) - GAP * 0.5 * (parts.length - 1)
    let top = y
    const made = []
    for (const [index, part] of parts.entries()) {
      const share =
        part.lines && others ? Math.min(needs[index], height * 0.45) : others ? left / others : height
      const isFirst = Boolean(part.lines) !== isRight
      const beside = [isFirst ? x : x + half + GAP, y, half, height]
      const place = isBeside ? beside : [x, top, width, Math.round(share)]
      top += Math.round(share + GAP * 0.5)
      const id = firstId + index
      if (part.picture) made.push(await drawPicture(slide, id, part.picture, place))
      else if (part.table) {
        const { drawn, used } = drawTable(slide, id, part.table, place, title)
        made.push(drawn)
        // What follows a table is moved up close to it.
        top = Math.min(top, Math.round(place[1] + used + GAP))
      } else {
        const canGrow = !hasTemplate && (isBeside || parts.length === 1)
        const scale = findScale(part.lines, place, canGrow ? most : 100)
        if (scale < LEAST_SCALE)
          tooMuch(
            title,
            'It has too much text to be read. Keep what the audience must remember, move the rest into the notes or onto another slide',
          )
        const isBody = body && part === texts[0]
        made.push(
          shape(
            id,
            `Text ${id}`,
            isBody ? body : undefined,
            isBody && parts.length === 1 && isOnly && hasPlace ? undefined : place,
            paragraphs(slide, part.lines, scale),
            // The text is centred from top to bottom: beside a picture both are at one height, and a few points alone don't
            // hang at the upper edge.
            { scale: Math.max(LEAST_SCALE, scale), isMiddle: canGrow && isOnly },
          ),
        )
      }
    }
    return made.join('')
  }

  const finish = (part) => {
    directSlide(office, part, isRight)
    if (language) for (const each of findDeep(office.tree(part), 'p')) nameSlideLanguage(each, language)
  }

  function addNotes(slide, notes) {
    const master =
      office.relations(office.main).find(({ type }) => type === 'notesMaster')?.target ??
      addNotesMaster(office)
    const name = `ppt/notesSlides/notesSlide${count}.xml`
    const text = notes.map((note) => `<a:p><a:r><a:rPr/><a:t>${escapeXml(note)}</a:t></a:r></a:p>`).join('')
    const image =
      '<p:sp><p:nvSpPr><p:cNvPr id="2" name="Slide"/><p:cNvSpPr><a:spLocks noGrp="1" noRot="1" noChangeAspect="1"/></p:cNvSpPr><p:nvPr><p:ph type="sldImg"/></p:nvPr></p:nvSpPr><p:spPr/></p:sp>'
    office.write(name, emptySlide(image + shape(3, 'Notes', 'type="body" idx="1"', undefined, text), 'notes'))
    finish(name)
    office.declarePart(name, partType('notesSlide'))
    office.relate(name, 'notesMaster', master)
    office.relate(name, 'slide', slide)
    office.relate(slide, 'notesSlide', name)
  }

  return {
    problems,
    async add({ kind, title, columns, notes }) {
      count += 1
      const sources = findNotes([title, columns]).map(({ text, note }) => [{ text: `${text} ` }, ...note])
      // Footnotes have no place on title pages, and could not be read in their colours: they go into the notes.
      if (kind !== 'content') notes.push(...sources.splice(0).map(plainText))
      const hasContent = columns.some(({ heading, blocks }) => heading || blocks.length)
      const isPlain = columns.length === 1 && columns[0].blocks.some((block) => toLines(block).length)
      const layout =
        { title: () => chooseLayout('title'), section: () => chooseLayout('secHead', 'title', 'titleOnly') }[
          kind
        ]?.() ?? (isPlain ? chooseLayout('obj', 'tx') : chooseLayout('titleOnly', 'obj'))
      const name = `ppt/slides/slide${count}.xml`
      office.write(name, emptySlide(''))
      office.declarePart(name, partType('slide'))
      office.relate(name, 'slideLayout', layout.part)
      const { places } = layout
      // Footnotes stand small at the lower end, and leave the rest of the place to the others.
      const [x, y, width, whole] = places.area
      const inner = width / EMU_PER_POINT - 14
      const lines = sources.map((content) => countLines(plainText(content), inner, SOURCE_SIZE))
      const below = lines.reduce((sum, number) => sum + number * SOURCE_SIZE * 1.3, sources.length && 8)
      const height = whole - Math.round(below * EMU_PER_POINT)
      const shapes = [
        shape(
          2,
          'Title',
          places.title ?? 'type="title"',
          places.titleArea,
          `<a:p>${runs(name, title)}</a:p>`,
        ),
      ]
      if (kind === 'title') {
        const lines = columns
          .flatMap(({ blocks }) => blocks.flatMap(toLines))
          .map((line) => ({ ...line, level: 0 }))
        if (lines.length)
          shapes.push(
            shape(
              3,
              'Subtitle',
              places.body ?? 'type="subTitle" idx="1"',
              places.isShared ? places.area : undefined,
              paragraphs(name, lines),
            ),
          )
      } else if (hasContent) {
        const each = Math.round((width - GAP * (columns.length - 1)) / columns.length)
        // Columns that stand side by side have letters of one size.
        const most = Math.min(
          ...columns.map((column) => findScale(linesOf(column), [x, y, each, height], MOST_SCALE)),
        )
        for (const [index, column] of columns.entries()) {
          const place = isRight ? columns.length - 1 - index : index
          const area = [x + place * (each + GAP), y, each, height]
          const context = {
            title,
            isOnly: columns.length === 1,
            hasPlace: !sources.length && !places.isShared,
            body: isPlain && places.body,
            firstId: 10 + index * 20,
            most: Math.max(100, most),
          }
          shapes.push(await fill(name, column, area, context))
        }
      }
      if (sources.length) {
        const text = sources.map(
          (content) =>
            `<a:p><a:pPr marL="0" indent="0"><a:spcBef><a:spcPts val="0"/></a:spcBef><a:buNone/></a:pPr>${runs(name, content, ` sz="${SOURCE_SIZE}00"`)}</a:p>`,
        )
        shapes.push(shape(8, 'Footnotes', undefined, [x, y + height, width, whole - height], text.join('')))
      }
      if (places.number) {
        shapes.push(
          `<p:sp><p:nvSpPr><p:cNvPr id="9" name="Slide Number"/><p:cNvSpPr><a:spLocks noGrp="1"/></p:cNvSpPr><p:nvPr><p:ph ${places.number}/></p:nvPr></p:nvSpPr><p:spPr/><p:txBody><a:bodyPr/><a:lstStyle/><a:p><a:fld id="{B6F15528-21DE-4FAA-801E-634DDDAF4B2B}" type="slidenum"><a:rPr/><a:t>${count}</a:t></a:fld></a:p></p:txBody></p:sp>`,
        )
      }
      // The slide is written again with its shapes: it had to exist before it could name links and pictures.
      office.write(name, emptySlide(shapes.join('')))
      finish(name)
      if (notes.length) addNotes(name, notes)
      const list = find(book, 'sldIdLst')
      list.children.push({
        name: 'p:sldId',
        attributes: { id: String(255 + count), 'r:id': office.relate(office.main, 'slide', name) },
        children: [],
      })
    },
  }
}

function frame([x, y, width, height]) {
  return `<a:xfrm><a:off x="${x}" y="${y}"/><a:ext cx="${width}" cy="${height}"/></a:xfrm>`
}

function mostFrequent(names) {
  const count = (name) => names.filter((each) => each === name).length
  return names.filter(Boolean).toSorted((one, other) => count(other) - count(one))[0]
}

function layoutsInUse(office) {
  const slides = office.relations(office.main).filter(({ type }) => type === 'slide')
  return slides.flatMap(({ target }) =>
    office
      .relations(target)
      .filter(({ type }) => type === 'slideLayout')
      .map((layout) => layout.target),
  )
}

/** Only the looks of a template are wanted: its slides go, with everything that only they used. */
function clear(office, book) {
  office.unrelate(office.main, 'slide')
  // Sections and custom shows are removed, since they name slides of the template that are gone.
  book.children = book.children.filter((child) => !['p:extLst', 'p:custShowLst'].includes(child.name))
  const existing = find(book, 'sldIdLst')
  if (existing) existing.children = []
  else {
    const place = book.children.findLastIndex((child) => /MasterIdLst$/.test(child.name))
    book.children.splice(place + 1, 0, { name: 'p:sldIdLst', attributes: {}, children: [] })
  }
}

/** How a layout calls its title and its text, and where the text stands. */
function readPlaces(office, part) {
  const master = office.relations(part).find(({ type }) => type === 'slideMaster')?.target
  const read = (name) =>
    [...findDeep(office.tree(name), 'sp')].flatMap((sp) => {
      const [mark] = findDeep(find(sp, 'nvSpPr'), 'ph')
      if (!mark) return []
      const [type, idx] = [get(mark, 'type') ?? 'obj', get(mark, 'idx')]
      const place = find(sp, 'spPr', 'xfrm')
      const area =
        place &&
        ['x', 'y']
          .map((key) => Number(get(find(place, 'off'), key)))
          .concat(['cx', 'cy'].map((key) => Number(get(find(place, 'ext'), key))))
      const kind = `${get(mark, 'type') ? `type="${type}"` : ''}${idx ? ` idx="${idx}"` : ''}`.trim()
      return { type, kind, area }
    })
  const [own, common] = [read(part), master ? read(master) : []]
  const pick = (list, ...types) => list.find(({ type }) => types.includes(type))
  // Some templates call the heading above their text a subtitle.
  const text = pick(own, 'obj', 'body')
  const subtitle = pick(own, 'subTitle')
  const named = pick(own, 'title', 'ctrTitle')
  const title = named ?? (text && subtitle)
  const body = title === subtitle ? text : (subtitle ?? text)
  const area = (body?.type === 'subTitle' ? undefined : body?.area) ??
    pick(common, 'body')?.area ?? [720000, 1480000, 10752000, 4680000]
  const known = {
    title: title?.kind,
    body: body?.kind,
    number: pick(own, 'sldNum')?.kind,
    isCover: named?.type === 'ctrTitle',
  }
  if (title) return { ...known, area }
  const usual = pick(common, 'title')?.area
  if (usual) return { ...known, area, titleArea: usual }
  // Neither the layout nor its master has a place for the title: it takes the upper end of the text's.
  const [x, y, width, height] = area
  const upper = Math.round(height / 6)
  return {
    ...known,
    area: [x, y + upper + GAP / 2, width, height - upper - GAP / 2],
    titleArea: [x, y, width, upper],
    isShared: true,
  }
}

/** All texts of a column. */
const linesOf = ({ heading, blocks }) => [
  ...(heading ? [{ content: heading, level: 0 }] : []),
  ...blocks.flatMap((block) => (block.type === 'table' ? [] : toLines(block))),
]

/** A block as lines of a text box. */
function toLines(block, level = 0) {
  switch (block.type) {
    case 'paragraph': {
      const content = block.content.filter(({ picture }) => !picture)
      return plainText(content).trim() ? [{ content, level }] : []
    }
    case 'list':
      return block.items.flatMap((item, index) =>
        item.flatMap((inner, place) => {
          const lines = toLines(inner, level + 1)
          const number = block.isOrdered && !place ? block.start + index : undefined
          return inner.type === 'list' ? lines : lines.map((line) => ({ ...line, number }))
        }),
      )
    case 'quote':
      return block.blocks
        .flatMap((inner) => toLines(inner, level))
        .map((line) => ({ ...line, content: line.content.map((each) => ({ ...each, italic: true })) }))
    case 'code':
      return block.lines.map((text) => ({ content: [{ text: text || ' ' }], level: 0, isCode: true }))
    case 'heading':
      return [{ content: block.content, level: 0, isHeading: true }]
    default:
      return []
  }
}

const SIZES = [22, 22, 19, 17, 16, 16]

function measure(text) {
  return text.length + (text.match(/[\u2e80-\uffef]/g)?.length ?? 0)
}

function countLines(text, width, size) {
  return Math.max(1, Math.ceil((measure(text) * size * 0.5) / width))
}

function heightOf(lines, width, scale) {
  const inner = width / EMU_PER_POINT - 14
  const points = lines.reduce((sum, { content, level }) => {
    const size = (SIZES[level] ?? 16) * scale
    return sum + countLines(plainText(content), inner - level * 22, size) * size * 1.2 + 9 * scale
  }, 8)
  return points * EMU_PER_POINT
}

/** The percentage of the usual size at which a text has room; one that may grow leaves some free. */
function findScale(lines, [, , width, height], most) {
  for (let scale = most; scale >= LEAST_SCALE; scale -= 4)
    if (heightOf(lines, width, scale / 100) <= height * (scale > 100 ? 0.8 : 1)) return scale
  return LEAST_SCALE - 1
}
