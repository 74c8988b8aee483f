/** The fonts that the page shows. The Chinese one consists of a hundred files, of which it has loaded those that it needs. */
export function findLoadedFonts(): CSSFontFaceRule[] {
  const loaded = new Set([...document.fonts].filter(({ status }) => status === 'loaded').map(describe))
  return [...document.styleSheets].flatMap(findFontRules).filter(({ style }) =>
    loaded.has(
      describe({
        family: style.getPropertyValue('font-family'),
        style: style.getPropertyValue('font-style') || 'normal',
        weight: style.getPropertyValue('font-weight') || 'normal',
        unicodeRange: style.getPropertyValue('unicode-range') || 'U+0-10FFFF',
      }),
    ),
  )
}

/** The font's file: its `name` as in the style sheet, and its whole address. */
export function findFontFile({ cssText, parentStyleSheet }: CSSFontFaceRule): {
  name: string
  address: string
} {
  const [, name = ''] = /url\("([^"]+)"\)/.exec(cssText) ?? []
  return { name, address: new URL(name, parentStyleSheet?.href ?? document.baseURI).href }
}

function describe({
  family,
  style,
  weight,
  unicodeRange,
}: Pick<FontFace, 'family' | 'style' | 'weight' | 'unicodeRange'>) {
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
