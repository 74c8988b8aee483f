/**
 * Puts the caller's values into a text: first the sections `{{#if name}}…{{/if}}` and the plural of "session(s)" by
 * the value `count`, then every `{{name}}` in one pass, so that a value which itself holds braces arrives as it is.
 */
export function fillText(text: string, values: Record<string, unknown>): string {
  return text
    .replace(/\{\{#if (\w+)\}\}(.*?)\{\{\/if\}\}/gs, (_section, name, inner) =>
      values[name] === true ? inner : '',
    )
    .replace(/(?<=[a-z])\(s\)/g, values.count === 1 ? '' : 's')
    .replace(/\{\{(\w+)\}\}/g, (placeholder, name) =>
      Object.hasOwn(values, name) ? String(values[name] ?? '') : placeholder,
    )
}
