/**
 * Reads JSON as people copy it from a README: often without the braces around it or with a comma left over, sometimes with
 * single quotes, or with Windows paths whose backslashes are not doubled.
 */
export function readJson(text: string): unknown {
  const part = (text.includes('"') ? text : text.replaceAll("'", '"'))
    .replace(/"[a-z]:\\(?!\\)[^"]*"/gi, (path) => path.replaceAll('\\', '\\\\'))
    // Takes out commas that are left over, but none within a string, such as a password.
    .replace(/("(?:[^"\\]|\\.)*")|,(?=\s*([}\]]|$))/g, '$1')
  for (const whole of [part, `{${part}}`, `[${part}]`]) {
    try {
      return JSON.parse(whole)
    } catch {
      // Not valid like this; the text may be with the next brackets around it.
    }
  }
  return undefined
}
