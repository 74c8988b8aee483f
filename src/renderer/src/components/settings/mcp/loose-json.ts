/**
 * Mostly it is copied in part: the braces around it are missing, or a comma is left over. Paths of Windows are typed into it
 * as they are.
 */
export function readJson(text: string): unknown {
  const part = text
    .replace(/,(?=\s*([}\]]|$))/g, '')
    .replace(/"[a-z]:\\(?!\\)[^"]*"/gi, (path) => path.replaceAll('\\', '\\\\'))
  for (const whole of [part, `{${part}}`, `[${part}]`]) {
    try {
      return JSON.parse(whole)
    } catch {
      // It may be one of the others.
    }
  }
  return undefined
}
