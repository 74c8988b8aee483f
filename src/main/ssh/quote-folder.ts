import { quoteForShell } from '#shared/quote-for-shell.ts'

/** A shell only knows "~" as the home folder outside the quotes. */
export function quoteFolder(path: string): string {
  const [home = ''] = path.match(/^~(?:\/|$)/) ?? []
  const rest = path.slice(home.length)
  return home + (rest && quoteForShell(rest))
}
