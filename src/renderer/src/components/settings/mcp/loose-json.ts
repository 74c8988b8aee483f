/**
 * JSON as it is copied from a README: mostly in part, so that the braces around it are missing or a comma is left over. Some
 * have the other quotation marks, and paths of Windows are typed into it as they are.
 */
export function readJson(text: string): unknown {
  const part = (text.includes('"') ? text : text.replaceAll("'", '"'))
    .replace(/"[a-z]:\\(?!\\)[^"]*"/gi, (path) => path.replaceAll('\\', '\\\\'))
    // One within a text, such as a password, stays.
    .replace(/("(?:[^"\\]|\\.)*")|,(?=\s*([}\]]|$))/g, '$1')
  for (const whole of [part, `{${part}}`, `[${part}]`]) {
    try {
      return JSON.parse(whole)
    } catch {
      // It may be one of the others.
    }
  }
  return undefined
}
