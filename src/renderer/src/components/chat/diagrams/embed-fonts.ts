import { toBase64 } from './to-base64.ts'

/**
 * The page's fonts as styles that hold them, for a picture that must show a text without the page: the Chinese one
 * comes in a hundred files, of which a text needs a few.
 */
export async function embedFonts(text: string): Promise<string> {
  const characters = [...new Set(text)].map((character) => character.codePointAt(0) ?? 0)
  const faces = [...document.styleSheets]
    .flatMap((sheet) => [...sheet.cssRules])
    .filter((rule) => rule instanceof CSSFontFaceRule)
    .filter(({ style }) => style.getPropertyValue('font-style') !== 'italic')
    .filter(({ style }) => characters.some((code) => covers(style.getPropertyValue('unicode-range'), code)))
  return (await Promise.all(faces.map(embed))).join('')
}

async function embed(rule: CSSFontFaceRule): Promise<string> {
  const base = rule.parentStyleSheet?.href ?? document.baseURI
  const [source = '', address = ''] = /url\("?([^")]+)"?\)/.exec(rule.cssText) ?? []
  const font = await fetch(new URL(address, base))
  return rule.cssText.replace(source, `url(data:font/woff2;base64,${await toBase64(await font.blob())})`)
}

/** Such as "U+4E00-4E7F, U+2F"; without a range a font is for every character. */
function covers(ranges: string, code: number): boolean {
  if (!ranges) return true
  return ranges.split(',').some((range) => {
    const [first = '', last = first] = range.trim().slice(2).split('-')
    const [from, to] = [first.replaceAll('?', '0'), last.replaceAll('?', 'F')].map((digits) =>
      Number.parseInt(digits, 16),
    )
    return from !== undefined && to !== undefined && code >= from && code <= to
  })
}
