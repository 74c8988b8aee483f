/** The one matcher of searches for lines, whatever disk they come from. */
export function createLineMatcher(source: string): (line: string) => boolean {
  const expression = new RegExp(source, 'i')
  return (line) => {
    if (expression.test(line)) return true
    // Editors show neither the mark before a text nor the return before a line feed, and nobody thinks of them in "^a$".
    const shown = line.slice(line.startsWith('\ufeff') ? 1 : 0, line.endsWith('\r') ? -1 : undefined)
    return shown.length < line.length && expression.test(shown)
  }
}
