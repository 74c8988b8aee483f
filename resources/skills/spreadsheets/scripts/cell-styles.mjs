/** The looks of cells, added to those that a workbook has. */
import { find, findAll, get, isNamed, parseXml, writeXml } from './shared/xml.mjs'

const SPACE = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main'

/**
 * Index 0 of each list is the default that a cell without a look of its own ends up with, and
 * "styleFor" starts from it when no base is given. The file format reserves the first two fills
 * for "none" and "gray125", so both have to stand here before any colour is added.
 */
export const EMPTY_STYLES = `<styleSheet xmlns="${SPACE}"><fonts count="1"><font><sz val="11"/><name val="Calibri"/><family val="2"/></font></fonts><fills count="2"><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill></fills><borders count="1"><border><left/><right/><top/><bottom/><diagonal/></border></borders><cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0" applyAlignment="1"><alignment vertical="top"/></xf></cellStyleXfs><cellXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0" xfId="0" applyAlignment="1"><alignment vertical="top"/></xf></cellXfs><cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles></styleSheet>`

/** Words for the formats that are needed daily; anything else is a format code as in the program itself. */
const FORMATS = {
  text: '@',
  number: '#,##0.00',
  integer: '#,##0',
  money: '#,##0.00',
  percent: '0.0%',
  date: 'yyyy-mm-dd',
  datetime: 'yyyy-mm-dd hh:mm',
  time: 'hh:mm',
}

/** Formats that every program knows by their numbers, so that no file spells them out. */
const KNOWN_FORMATS = {
  1: '0',
  2: '0.00',
  3: '#,##0',
  4: '#,##0.00',
  9: '0%',
  10: '0.00%',
  14: 'dd/mm/yyyy',
  22: 'dd/mm/yyyy hh:mm',
}

/** `styleFor` gives the number of a look, on top of what an existing cell has; `formatOf` the code that is behind one. */
export function createStyles(root) {
  // Maps a base and its wanted settings to the finished number. Fonts, fills and borders are
  // appended without looking for equal ones, so without this map each cell with the same look
  // would add its own set.
  const known = new Map()
  // Answers the index of the new entry as text: a list of one grows to two and gives "1". Entries
  // are only appended, because cells and other styles refer to them by position.
  const add = (list, item) => {
    const parent = find(root, list)
    parent.children.push(item)
    parent.attributes.count = String(parent.children.length)
    return String(parent.children.length - 1)
  }
  // A copy, since other styles may share the entry. A missing index counts as 0.
  const copyOf = (list, index) =>
    structuredClone(findAll(find(root, list), list === 'fonts' ? 'font' : 'fill')[Number(index ?? 0)])
  // Replaces the child, or only removes it when no attributes are given. The new one goes to the
  // end, which is why "fontId" sorts afterwards.
  const setChild = (element, name, attributes) => {
    element.children = element.children.filter((child) => !isNamed(child, name))
    if (attributes) element.children.push({ name, attributes, children: [] })
  }

  const formatId = (format) => {
    // Excel writes points in dates as "\.": some programs take a bare one between days and months for that of a number.
    const code = FORMATS[format] ?? format.replace(/(?<=[dmy])\.(?=[dmy])/gi, '\\.')
    if (code === 'General') return '0'
    const list = find(root, 'numFmts') ?? { name: 'numFmts', attributes: {}, children: [] }
    // The style sheet wants its number formats before the fonts, hence the front.
    if (!root.children.includes(list)) root.children.unshift(list)
    const existing = findAll(list, 'numFmt').find((each) => get(each, 'formatCode') === code)
    if (existing) return get(existing, 'numFmtId')
    // Numbers up to 163 are kept for built-in formats. The first own one gets 164, and if the file
    // already has 170, the next is 171.
    const id = String(
      Math.max(163, ...findAll(list, 'numFmt').map((each) => Number(get(each, 'numFmtId')))) + 1,
    )
    add('numFmts', { name: 'numFmt', attributes: { numFmtId: id, formatCode: code }, children: [] })
    return id
  }

  /** The order in which the settings of a font have to stand for some programs. */
  const ORDER = ['b', 'i', 'strike', 'u', 'sz', 'color', 'name', 'family', 'charset', 'scheme']
  // Undefined leaves bold or italic as in the base font, while false takes it away.
  const fontId = (base, { bold, italic, color }) => {
    const font = copyOf('fonts', base)
    if (bold !== undefined) setChild(font, 'b', bold ? {} : undefined)
    if (italic !== undefined) setChild(font, 'i', italic ? {} : undefined)
    if (color) setChild(font, 'color', { rgb: toColour(color) })
    const place = (child) => ORDER.findIndex((name) => isNamed(child, name))
    font.children.sort((one, other) => place(one) - place(other))
    return add('fonts', font)
  }
  const fillId = (colour) =>
    add(
      'fills',
      parseXml(
        `<fill><patternFill patternType="solid"><fgColor rgb="${toColour(colour)}"/><bgColor indexed="64"/></patternFill></fill>`,
      ),
    )
  const borderId = () =>
    add(
      'borders',
      parseXml(
        '<border><left/><right/><top style="thin"><color rgb="FF8896A5"/></top><bottom/><diagonal/></border>',
      ),
    )

  // An entry in the file wins over the table of known numbers. The answer is undefined for a
  // number in neither, such as 0 for "General".
  const formatOf = (style) => {
    const id = get(findAll(find(root, 'cellXfs'), 'xf')[Number(style ?? 0)], 'numFmtId')
    const own = findAll(find(root, 'numFmts'), 'numFmt').find((each) => get(each, 'numFmtId') === id)
    return get(own, 'formatCode') ?? KNOWN_FORMATS[id]
  }

  // Settings that are undefined do not count, and a look without any others gives back the base
  // itself.
  const styleFor = (look, base = '0') => {
    const wanted = Object.entries(look).filter(([, value]) => value !== undefined)
    if (!wanted.length) return base
    const key = `${base} ${JSON.stringify(wanted)}`
    if (known.has(key)) return known.get(key)
    const xf = structuredClone(findAll(find(root, 'cellXfs'), 'xf')[Number(base)])
    // Derives the switch from the name: "fontId" also sets "applyFont". For "numFmtId" this would
    // give "applyNumFmt", but the attribute is called "applyNumberFormat", so the format is set by
    // hand below.
    const set = (name, value) =>
      Object.assign(xf.attributes, {
        [name]: value,
        [`apply${name[0].toUpperCase()}${name.slice(1, -2)}`]: '1',
      })
    if (look.format) {
      xf.attributes.numFmtId = formatId(look.format)
      xf.attributes.applyNumberFormat = '1'
    }
    if (look.bold !== undefined || look.italic !== undefined || look.color)
      set('fontId', fontId(get(xf, 'fontId'), look))
    if (look.fill) set('fillId', fillId(look.fill))
    if (look.line) set('borderId', borderId())
    if (look.align || look.wrap || look.indent) {
      const alignment = find(xf, 'alignment')?.attributes ?? {}
      xf.children = xf.children.filter((child) => !isNamed(child, 'alignment'))
      const added = {
        ...alignment,
        ...(look.align && { horizontal: look.align }),
        ...(look.wrap && { vertical: 'top', wrapText: '1' }),
        ...(look.indent && { indent: '1' }),
      }
      // Alignment has to come before a "protection" element that the copied style may hold.
      xf.children.unshift({ name: 'alignment', attributes: added, children: [] })
      xf.attributes.applyAlignment = '1'
    }
    const text = writeXml(xf)
    // Finds an equal style that is already in the file, such as one with the same format or
    // alignment. A look with a new font, fill or border has a new index in it and matches none.
    const existing = findAll(find(root, 'cellXfs'), 'xf').findIndex((each) => writeXml(each) === text)
    const id = existing < 0 ? add('cellXfs', xf) : String(existing)
    known.set(key, id)
    return id
  }

  return { styleFor, formatOf }
}

/**
 * Opaque alpha comes first, then six digits: "#1a2b3c" becomes "FF1A2B3C".
 */
const toColour = (colour) => `FF${colour.replace('#', '').toUpperCase().padStart(6, '0')}`
