/** For a command line of any shell: one word, whatever it holds. */
export const quote = (text: string) => `'${text.replaceAll("'", `'\\''`)}'`

/** A home folder is only found outside the quotes. */
export function quoteFolder(path: string): string {
  const [home = ''] = path.match(/^~(?:\/|$)/) ?? []
  const rest = path.slice(home.length)
  return home + (rest && quote(rest))
}
