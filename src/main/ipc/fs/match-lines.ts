/** The one matcher of searches for lines, whatever disk they come from: where a line matches first, or -1. */
export function createLineMatcher(source: string): (line: string) => number {
  const expression = new RegExp(source, 'i')
  return (line) => {
    const place = line.search(expression)
    if (place >= 0) return place
    // Editors show neither the mark before a text nor the return before a line feed, and nobody thinks of them in "^a$".
    const shown = line.slice(line.startsWith('\ufeff') ? 1 : 0, line.endsWith('\r') ? -1 : undefined)
    return shown.length < line.length ? shown.search(expression) : -1
  }
}
