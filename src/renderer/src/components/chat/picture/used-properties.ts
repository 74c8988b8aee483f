/** Nothing of it shows in a still picture, or, as the sides by direction, it is there under another name. */
const UNSEEN =
  /^(--|animation|transition|scroll|touch|user-|pointer|cursor|contain|mask|border-image|font-variant-(?!numeric))|-(block|inline)-/

/**
 * What any style of the window sets, for everything below `column`. An element has three times as many properties, and to
 * compare all of them is what takes the time in copying a long conversation.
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
