/**
 * Properties that a still picture does not need: they show only in motion or in use, or are there under another name as
 * well, as `margin-inline-start` is under `margin-left`.
 */
const UNSEEN =
  /^(--|animation|transition|scroll|touch|user-|pointer|cursor|contain|mask|border-image|font-variant-(?!numeric))|-(block|inline)-/

/**
 * The properties that any style of the window sets for `column` and what is in it. An element has three times as many, and
 * comparing them takes most of the time in which a long conversation is copied.
 */
export function usedProperties(column: HTMLElement): string[] {
  const names = new Set<string>()
  const add = (style: CSSStyleDeclaration) => {
    for (const name of style) if (!UNSEEN.test(name)) names.add(name)
  }
  const read = (rules: CSSRuleList) => {
    for (const rule of rules) {
      if ('style' in rule) add(rule.style as CSSStyleDeclaration)
      if ('cssRules' in rule) read(rule.cssRules as CSSRuleList)
    }
  }
  for (const { cssRules } of document.styleSheets) read(cssRules)
  for (const { style } of column.querySelectorAll<HTMLElement>('[style]')) add(style)
  return [...names]
}
