/**
 * XML as a tree that is written back as it was read. Elements are `{ name, attributes, children }`, texts are strings.
 * The files of office programs have no texts beside elements, only line breaks, which are left out.
 * Names are looked for without their prefix, which each program chooses for itself.
 */
import { Refusal } from './command-line.mjs'

const TAG = /<([^\s/>]+)((?:\s+[^\s=]+\s*=\s*(?:"[^"]*"|'[^']*'))*)\s*(\/?)>/y
const ATTRIBUTE = /([^\s=]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g
const SIGNS = { lt: '<', gt: '>', amp: '&', quot: '"', apos: "'" }

/**
 * The most levels that elements may lie in each other, far more than any program writes. Functions that walk through the
 * tree call themselves for each level, and the stack is limited.
 */
const DEEPEST = 2000

/** Answers the outermost element. */
export function parseXml(text) {
  const top = { name: '', attributes: {}, children: [] }
  const open = [top]
  let place = 0
  while (place < text.length) {
    const parent = open.at(-1)
    const next = text.indexOf('<', place)
    const end = next < 0 ? text.length : next
    if (end > place && open.length > 1) parent.children.push(decode(text.slice(place, end)))
    if (next < 0) break
    place = next
    if (text.startsWith('<!--', place)) place = text.indexOf('-->', place) + 3
    else if (text.startsWith('<![CDATA[', place)) {
      const stop = text.indexOf(']]>', place)
      parent.children.push(text.slice(place + 9, stop))
      place = stop + 3
    } else if (text[place + 1] === '?' || text[place + 1] === '!') place = text.indexOf('>', place) + 1
    else if (text[place + 1] === '/') {
      const { children } = open.pop()
      if (children.length > 1 && children.some((child) => typeof child !== 'string')) {
        parent.children = children.filter((child) => typeof child !== 'string')
      }
      place = text.indexOf('>', place) + 1
    } else {
      TAG.lastIndex = place
      const tag = TAG.exec(text)
      if (!tag) throw new Refusal('This file is damaged: a part of it is not valid XML.')
      const element = { name: tag[1], attributes: {}, children: [] }
      for (const [, name, one, other] of tag[2].matchAll(ATTRIBUTE))
        element.attributes[name] = decode(one ?? other)
      parent.children.push(element)
      if (!tag[3]) open.push(element)
      if (open.length > DEEPEST) throw new Refusal('This file is damaged: a part of it has no end.')
      place = TAG.lastIndex
    }
    if (place < 3 || open.length === 0) throw new Refusal('This file is damaged: a part of it breaks off.')
  }
  return top.children[0]
}

const decode = (text) =>
  text.includes('&')
    ? text.replace(/&(?:#x([\da-f]+)|#(\d+)|(\w+));/gi, (whole, hex, number, name) =>
        name ? (SIGNS[name] ?? whole) : String.fromCodePoint(hex ? Number.parseInt(hex, 16) : Number(number)),
      )
    : text

/** Control characters have no place in XML: one of them, and no program opens the file. */
export const escapeXml = (text) =>
  String(text)
    // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is removed
    .replace(/[\u0000-\u0008\u000b\u000c\u000e-\u001f\ufffe\uffff]/g, '')
    .replace(/&/g, '&amp;')
    .replace(/</g, '&lt;')
    .replace(/>/g, '&gt;')
    .replace(/"/g, '&quot;')

export const XML_HEAD = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n'

export function writeXml(node) {
  if (typeof node === 'string') return escapeXml(node)
  const attributes = Object.entries(node.attributes)
    .map(([name, value]) => ` ${name}="${escapeXml(value).replace(/\n/g, '&#10;')}"`)
    .join('')
  if (!node.children.length) return `<${node.name}${attributes}/>`
  return `<${node.name}${attributes}>${node.children.map(writeXml).join('')}</${node.name}>`
}

const local = (name) => name.slice(name.indexOf(':') + 1)

export const localName = (element) => local(element.name)

export const isNamed = (node, name) => typeof node === 'object' && local(node.name) === name

export const findAll = (element, name) => element?.children.filter((child) => isNamed(child, name)) ?? []

/** The first child along a path of names. */
export const find = (element, ...names) =>
  names.reduce((found, name) => found?.children.find((child) => isNamed(child, name)), element)

export function* findDeep(element, name) {
  for (const child of element?.children ?? []) {
    if (typeof child === 'string') continue
    if (isNamed(child, name)) yield child
    yield* findDeep(child, name)
  }
}

export function get(element, name) {
  if (typeof element !== 'object') return undefined
  const key = Object.keys(element.attributes).find((key) => local(key) === name)
  return key && element.attributes[key]
}

/** Whether bold, hidden and the like hold in a Word document: the element is there, and does not say "off". */
export function isSwitchedOn(settings, name) {
  const found = find(settings, name)
  return found !== undefined && !['0', 'false', 'none', 'off'].includes(get(found, 'val'))
}

export const textOf = (node) =>
  typeof node === 'string' ? node : (node?.children ?? []).map(textOf).join('')

/** All words of an office document below an element. */
export const wordsOf = (element) => [...findDeep(element, 't')].map(textOf).join(' ')
