/** A file of an office program: parts in a zip archive, which name each other in lists of relations. */
import { readFile } from 'node:fs/promises'
import { posix } from 'node:path'
import { Refusal } from './command-line.mjs'
import { escapeXml, findAll, get, parseXml, writeXml, XML_HEAD } from './xml.mjs'
import { openZip, pack, unpack, writeZip } from './zip.mjs'

/** A part takes many times as much memory once it is a tree. The longest books have a tenth of this. */
const LARGEST_TEXT = 100 * 1024 * 1024
const RELATION = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'

/** The type of relation that leads to a digital signature, which does not hold for a changed file. */
const SIGNATURE = 'origin'

/** `isTemplate`: only the looks of the file are wanted, so that it may also be a .dotx or .potx file, and have macros. */
export const openOffice = async (path, kind, options) => readOffice(await readFile(path), path, kind, options)

/** `path` names the file in refusals. */
export function readOffice(bytes, path, kind, { isTemplate = false } = {}) {
  if (bytes.toString('latin1', 0, 4) === '\xd0\xcf\x11\xe0') {
    throw new Refusal(
      `${path} has a password or is in the format from before 2007. It has to be saved as .${kind} without a password first, by the program that made it.`,
    )
  }
  if (bytes.toString('latin1', 0, 2) !== 'PK')
    throw new Refusal(`${path} is not a .${kind} file, whatever its name says.`)
  const office = createOffice(openZip(bytes))
  if (!office.main) throw new Refusal(`${path} is an archive but not a .${kind} file.`)
  const folder = { docx: 'word', xlsx: 'xl', pptx: 'ppt' }[kind]
  if (folder && !office.main.startsWith(`${folder}/`)) {
    throw new Refusal(`${path} is a file of another kind than its name says: .${kind}.`)
  }
  setKind(office, kind, isTemplate)
  if (!isTemplate && office.relations('').some(({ type }) => type === SIGNATURE)) {
    const { toBytes } = office
    office.toBytes = () => {
      office.unrelate('', SIGNATURE)
      console.log('The original is digitally signed. The changed copy is not: tell the user.')
      return toBytes()
    }
  }
  // A thumbnail shows the template's first page, not that of the new document.
  if (isTemplate) office.unrelate('', 'thumbnail')
  return office
}

const MAIN_TYPES = {
  docx: 'application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml',
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet.main+xml',
  pptx: 'application/vnd.openxmlformats-officedocument.presentationml.presentation.main+xml',
}

/** Sets the kind of the file in its content types: a program does not open a file whose name says another kind. */
function setKind(office, kind, isTemplate) {
  const types = findAll(office.tree('[Content_Types].xml'), 'Override')
  const main = types.find((type) => get(type, 'PartName') === `/${office.main}`)
  const type = get(main, 'ContentType')
  if (!main || type === MAIN_TYPES[kind]) return
  main.attributes.ContentType = MAIN_TYPES[kind]
  if (!type.includes('macroEnabled')) return
  if (isTemplate) office.unrelate(office.main, 'vbaProject')
  else {
    office.toBytes = () => {
      throw new Refusal(
        `This file has macros, which would be lost. Nothing was written: ask the user to save a copy without them as .${kind}.`,
      )
    }
  }
}

/** `files` are those of a zip archive, or texts by their names. */
export function createOffice(files) {
  const trees = new Map()
  const has = (name) => files.has(name)
  const read = (name, most) => {
    const file = files.get(name)
    if (!file) throw new Refusal(`This file is damaged: its part ${name} is missing.`)
    return unpack(file, most)
  }
  const write = (name, content) => {
    trees.delete(name)
    files.set(name, pack(content))
  }
  /** The tree of a part. What is changed in it is written with the file. */
  const tree = (name) => {
    if (!trees.has(name)) trees.set(name, parseXml(decodePart(read(name, LARGEST_TEXT))))
    return trees.get(name)
  }
  const relationsOf = (part) => posix.join(posix.dirname(part), '_rels', `${posix.basename(part)}.rels`)
  /** What a part names: `{ id, type, target, isOutside }`. */
  const relations = (part) => {
    if (!has(relationsOf(part))) return []
    return findAll(tree(relationsOf(part)), 'Relationship').map((relation) => {
      const target = get(relation, 'Target') ?? ''
      const isOutside = get(relation, 'TargetMode') === 'External'
      const inner = target.startsWith('/') ? target.slice(1) : posix.join(posix.dirname(part), target)
      return {
        id: get(relation, 'Id'),
        type: posix.basename(get(relation, 'Type') ?? ''),
        target: isOutside ? target : inner,
        isOutside,
      }
    })
  }
  const relate = (part, type, target, isOutside = false) => {
    const list = relationsOf(part)
    if (!has(list)) {
      write(
        list,
        `${XML_HEAD}<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"/>`,
      )
    }
    const taken = new Set(relations(part).map(({ id }) => id))
    let number = taken.size + 1
    while (taken.has(`rId${number}`)) number += 1
    const id = `rId${number}`
    const attributes = { Id: id, Type: `${RELATION}/${type}`, Target: isOutside ? target : `/${target}` }
    if (isOutside) attributes.TargetMode = 'External'
    tree(list).children.push({ name: 'Relationship', attributes, children: [] })
    return id
  }
  /** Finds `parts` and all parts that they lead to. */
  const reach = (parts, found = new Set()) => {
    for (const part of parts) {
      if (found.has(part)) continue
      const inner = relations(part).filter(({ isOutside }) => !isOutside)
      reach(
        inner.map(({ target }) => target),
        found.add(part),
      )
    }
    return found
  }
  /** Removes relations, named by their types or ids, with all parts that nothing else leads to. */
  const unrelate = (part, ...which) => {
    const gone = relations(part).filter(({ id, type }) => which.includes(id) || which.includes(type))
    if (!gone.length) return
    const ids = new Set(gone.map(({ id }) => id))
    const list = tree(relationsOf(part))
    list.children = list.children.filter((each) => !ids.has(get(each, 'Id')))
    const used = reach([''])
    const inner = gone.filter(({ isOutside }) => !isOutside)
    const lost = [...reach(inner.map(({ target }) => target))].filter((name) => !used.has(name))
    const types = tree('[Content_Types].xml')
    types.children = types.children.filter((each) => !lost.includes(get(each, 'PartName')?.slice(1)))
    for (const name of lost) for (const each of [relationsOf(name), name]) remove(each)
  }
  const remove = (name) => files.delete(name) && trees.delete(name)
  const declare = (element, key, value, type) => {
    const types = tree('[Content_Types].xml')
    const isKnown = findAll(types, element).some(
      (known) => get(known, key)?.toLowerCase() === value.toLowerCase(),
    )
    if (isKnown) return
    const entry = { name: element, attributes: { [key]: value, ContentType: type }, children: [] }
    // The types for endings have to stand before those for single parts.
    if (element === 'Default') types.children.unshift(entry)
    else types.children.push(entry)
  }
  const start = has('_rels/.rels') ? relations('').find(({ type }) => type === 'officeDocument') : undefined
  return {
    main: start?.target,
    names: () => [...files.keys()],
    has,
    read,
    write,
    tree,
    relations,
    relate,
    unrelate,
    declareEnding: (ending, type) => declare('Default', 'Extension', ending, type),
    declarePart: (name, type) => declare('Override', 'PartName', `/${name}`, type),
    toBytes() {
      for (const [name, root] of trees) files.set(name, pack(XML_HEAD + writeXml(root)))
      return writeZip(files)
    },
  }
}

function decodePart(bytes) {
  const isWide = bytes[0] === 0xff && bytes[1] === 0xfe
  return new TextDecoder(isWide ? 'utf-16le' : 'utf-8').decode(bytes)
}

/** A new file: its parts by name, with the content type of each that is not said by its ending. */
export function newOffice(main, parts) {
  const files = new Map()
  const types = Object.entries(parts).map(
    ([name, { type }]) => type && `<Override PartName="/${name}" ContentType="${escapeXml(type)}"/>`,
  )
  const add = (name, text) => files.set(name, pack(XML_HEAD + text))
  add(
    '[Content_Types].xml',
    `<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Default Extension="xml" ContentType="application/xml"/>${types.filter(Boolean).join('')}</Types>`,
  )
  add(
    '_rels/.rels',
    `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships"><Relationship Id="rId1" Type="${RELATION}/officeDocument" Target="${main}"/></Relationships>`,
  )
  for (const [name, { text }] of Object.entries(parts)) add(name, text)
  return createOffice(files)
}
