/**
 * As much XML as workbooks need. A worker has no parser for it, and a changed part must keep every byte that the change does
 * not touch. Entities that a file defines itself, with which a small text grows to gigabytes, are not followed.
 */
import { decodeSigns } from '../../../../../../../../resources/skills-shared/cells.mjs'

const ENTITIES: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" }

export function decodeXml(text: string): string {
  if (!text.includes('&')) return text
  return text.replace(/&(?:#x([\da-f]+)|#(\d+)|(\w+));/gi, (whole, hexadecimal, decimal, name) => {
    if (name) return ENTITIES[name] ?? whole
    const code = hexadecimal ? Number.parseInt(hexadecimal, 16) : Number(decimal)
    return code <= 0x10ffff ? String.fromCodePoint(code) : ''
  })
}

export const encodeXml = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;').replaceAll('"', '&quot;')

/** `tag` is the inner part of a tag, as `tagsOf` gives it. */
export function attribute(tag: string, name: string): string | undefined {
  const found = new RegExp(`(?:^|\\s)${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)')`).exec(tag)
  return found ? decodeXml(found[1] ?? found[2] ?? '') : undefined
}

export const withoutAttribute = (tag: string, name: string) =>
  tag.replace(new RegExp(`(^|\\s+)${name}\\s*=\\s*(?:"[^"]*"|'[^']*')`), '')

/** The tags of that name, each as its inner part, whatever prefix they have. */
export const tagsOf = (xml: string, name: string) =>
  [...xml.matchAll(new RegExp(`<(?:\\w+:)?${name}(?=[\\s/>])([^>]*)>`, 'g'))].map(([, inner = '']) => inner)

/** The prefix of a part's own elements, with its colon. Most have none. */
export const prefixOf = (xml: string, root: string) =>
  new RegExp(`<(\\w+:)?${root}[\\s>]`).exec(xml)?.[1] ?? ''

export const decodeCellText = (text: string): string => decodeSigns(decodeXml(text))

export const encodeCellText = (text: string) =>
  encodeXml(
    text.replace(/_(?=x[\da-f]{4}_)/gi, '_x005F_').replace(
      // biome-ignore lint/suspicious/noControlCharactersInRegex: it is about these
      /[\u0000-\u0008\u000b-\u001f\ufffe\uffff]/g,
      (character) => `_x${character.charCodeAt(0).toString(16).toUpperCase().padStart(4, '0')}_`,
    ),
  )
