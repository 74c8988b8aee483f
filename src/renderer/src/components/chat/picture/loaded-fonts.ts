/**
 * A picture knows none of the page's fonts and has to bring them along. A Chinese font consists of a hundred files,
 * of which the page has loaded the few that it needs.
 */
export async function readLoadedFonts(): Promise<string> {
  const loaded = new Set([...document.fonts].filter(({ status }) => status === 'loaded').map(describe))
  const rules = [...document.styleSheets].flatMap(findFontRules)
  // Descriptors that a rule leaves out get their CSS defaults, as the `FontFace` reports them.
  const needed = rules.filter(({ style }) =>
    loaded.has(
      describe({
        family: style.getPropertyValue('font-family'),
        style: style.getPropertyValue('font-style') || 'normal',
        weight: style.getPropertyValue('font-weight') || 'normal',
        unicodeRange: style.getPropertyValue('unicode-range') || 'U+0-10FFFF',
      }),
    ),
  )
  return (await Promise.all(needed.map(withFile))).join('\n')
}

function describe({
  family,
  style,
  weight,
  unicodeRange,
}: Pick<FontFace, 'family' | 'style' | 'weight' | 'unicodeRange'>) {
  // Quotes, spaces and case may differ between the two sides: `"My Font"` and `my font` both
  // become `myfont`.
  return [family, style, weight, unicodeRange]
    .join('|')
    .replace(/["'\s]/g, '')
    .toLowerCase()
}

function findFontRules(sheet: CSSStyleSheet | CSSGroupingRule): CSSFontFaceRule[] {
  return [...sheet.cssRules].flatMap((rule) => {
    if (rule instanceof CSSFontFaceRule) return rule
    return rule instanceof CSSGroupingRule ? findFontRules(rule) : []
  })
}

async function withFile({ cssText, parentStyleSheet }: CSSFontFaceRule): Promise<string> {
  // Relative addresses count from the style sheet, or from the document if the sheet is inline and
  // has no `href`.
  const [reference = '', address = ''] = /url\("([^"]+)"\)/.exec(cssText) ?? []
  const file = await fetch(new URL(address, parentStyleSheet?.href ?? document.baseURI))
  const reader = new FileReader()
  const read = new Promise((resolve, reject) => {
    reader.onload = resolve
    reader.onerror = () => reject(reader.error)
  })
  reader.readAsDataURL(await file.blob())
  await read
  return cssText.replace(reference, `url("${reader.result}")`)
}
