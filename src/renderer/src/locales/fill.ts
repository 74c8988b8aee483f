/**
 * Puts the caller's values into a text: first the sections `{{#if name}}…{{/if}}`, then in one pass every `{{name}}`, so
 * that a value which itself holds braces arrives as it is, and the plural of "session(s)" by the number before it.
 */
export function fillText(text: string, values: Record<string, unknown>): string {
  let number = values.count
  return text
    .replace(/\{\{#if (\w+)\}\}(.*?)\{\{\/if\}\}/gs, (_section, name, inner) =>
      values[name] === true ? inner : '',
    )
    .replace(/\{\{(\w+)\}\}|(?<=[a-z])\((e?s)\)/g, (found, name, plural) => {
      if (plural) return String(number) === '1' ? '' : plural
      if (!Object.hasOwn(values, name)) return found
      number = values[name]
      return String(number ?? '')
    })
}
