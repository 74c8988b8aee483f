/** Makes the function that says where a line matches first, or -1. Searches on this machine and on servers share it. */
export function createLineMatcher(source: string): (line: string) => number {
  const expression = new RegExp(source, 'i')
  return (line) => {
    const place = line.search(expression)
    if (place >= 0) return place
    // Editors show neither a byte order mark nor the return before a line feed, so an expression such as "^a$" has to match
    // without them, too.
    const shown = line.slice(line.startsWith('\ufeff') ? 1 : 0, line.endsWith('\r') ? -1 : undefined)
    return shown.length < line.length ? shown.search(expression) : -1
  }
}
