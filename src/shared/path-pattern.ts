/**
 * The one form of patterns for files, whoever searches and wherever they lie: "*.ts", "src/**", "*.{ts,tsx}", "[jt]s".
 * Capitals, and the way in which an accent is stored, make no difference. Paths start from the searched folder.
 */
export interface PathFilter {
  accepts(path: string): boolean
  /** Whether anything in this folder could be accepted. */
  mayHold(folder: string): boolean
  /** Whether a pattern spells out this folder name: then the folder is searched even if searches usually skip it. */
  names(name: string): boolean
}

/** Fits exactly one part of a path, or one character of a name; ANY fits none or more of them. */
type Step = ((part: string) => boolean) | typeof ANY
const ANY = null

/** A pattern that cannot be read throws an error in words for whoever wrote it. */
export const readPathPattern = (pattern: string): PathFilter => readPathPatterns([pattern])

/** Accepts what fits at least one of the patterns. */
export function readPathPatterns(patterns: string[]): PathFilter {
  // "src/**" fits what lies in the folder, but not the folder itself.
  const forms = spellOut(patterns.map(fold)).map((form) => form.replace(/(^|\/)\*\*$/, '$1**/*').split('/'))
  const named = new Set(forms.flat())
  const tests = forms.map((form) => form.map(readName))
  return {
    accepts: (path) => tests.some((steps) => fits(fold(path).split('/'), steps)),
    mayHold: (folder) => tests.some((steps) => leadsBelow(fold(folder).split('/'), steps)),
    names: (name) => named.has(fold(name)),
  }
}

/**
 * A list such as "*.ts, src/**, !*.md". Without a slash each stands for names at any depth, and a plain name also for
 * all that lies in a folder of that name, or ends so, as ".ts".
 */
export function readPathList(list: string): PathFilter {
  const parts = spellOut([list]).flatMap((form) => form.split(','))
  const patterns = [...new Set(parts.map((part) => part.trim()))].filter(Boolean)
  const [unwanted = [], wanted = []] = [true, false].map((isNot) =>
    patterns
      .filter((pattern) => pattern.startsWith('!') === isNot)
      .flatMap((pattern) => inAnyFolder(isNot ? pattern.slice(1) : pattern))
      .map(readPathPattern),
  )
  return {
    accepts: (path) =>
      (!wanted.length || wanted.some((filter) => filter.accepts(path))) &&
      !unwanted.some((filter) => filter.accepts(path)),
    mayHold: (folder) => !wanted.length || wanted.some((filter) => filter.mayHold(folder)),
    names: (name) => wanted.some((filter) => filter.names(name)),
  }
}

function inAnyFolder(pattern: string): string[] {
  const path = pattern.replaceAll('\\', '/').replace(/^\.\//, '')
  const name = path.replace(/^\/|\/+$/g, '')
  const found = /[^/]\/+[^/]|^\//.test(path) ? name : `**/${name}`
  if (path.endsWith('/')) return [`${found}/**`]
  if (/[*?[]/.test(name)) return [found]
  return [found, `${found}/**`, ...(name.startsWith('.') ? [`**/*${name}`] : [])]
}

/** The folders that a pattern begins with, which may lead out of the searched one, and what is sought below them. */
export function splitPathPattern(pattern: string): { folder: string; rest: string } {
  const [, folder = '', rest = ''] = pattern.replaceAll('\\', '/').match(/^((?:[^/*?[\]{}]*\/)*)(.*)$/s) ?? []
  return { folder, rest }
}

const fold = (text: string) => text.replaceAll('\\', '/').normalize().toLowerCase()

/** Some shells write several names as `@(a|b)`. Read as plain text, this would find nothing, and nobody would know why. */
const FOREIGN_CHOICE = /[@+!?*]\([^()]*\|[^()]*\)/
/** Each pair of braces in a pattern multiplies the number of its forms. */
const MOST_FORMS = 1000
/** The length of all forms together. The time to spell out some patterns grows far faster than their length. */
const MOST_LETTERS = 20_000

/** Writes out the braces: "*.{ts,tsx}" becomes two patterns. */
function spellOut(patterns: string[]): string[] {
  const forms: string[] = []
  const waiting = [...patterns]
  let letters = 0
  for (let next = waiting.pop(); next !== undefined; next = waiting.pop()) {
    letters += next.length
    if (forms.length > MOST_FORMS || letters > MOST_LETTERS)
      throw new Error('The pattern stands for too many names. Name fewer in braces.')
    if (FOREIGN_CHOICE.test(next))
      throw new Error(
        `Cannot read the pattern "${next}". Write "{a,b}" where one of several names may stand.`,
      )
    const [braces, choices] = next.match(/\{([^{}]*,[^{}]*)\}/) ?? []
    if (braces === undefined || choices === undefined) forms.push(next)
    else {
      const form = next
      waiting.push(...choices.split(',').map((choice) => form.replace(braces, () => choice.trim())))
    }
  }
  return forms
}

function readName(text: string): Step {
  if (text === '**') return ANY
  const steps = (text.match(/\[[!^]?[^\]]+\]|./gs) ?? []).map(readCharacter)
  // A folder may really be called "[id]".
  return (name) => name === text || fits(name, steps)
}

function readCharacter(token: string): Step {
  if (token === '*') return ANY
  if (token === '?') return () => true
  if (token.length === 1) return (character) => character === token
  const [, not, listed = ''] = token.match(/^\[([!^]?)(.*)\]$/s) ?? []
  const ranges = [...listed.matchAll(/(.)-(.)|./gs)].map(([one, from = one, to = one]) => ({ from, to }))
  return (character) => ranges.some(({ from, to }) => character >= from && character <= to) !== Boolean(not)
}

/**
 * When a part does not fit, only the latest ANY is extended. A regular expression would try all of them, and hold up the
 * window for years over a pattern with a dozen stars.
 */
function fits(parts: ArrayLike<string>, steps: readonly Step[]): boolean {
  let [at, next] = [0, 0]
  let retry: { at: number; next: number } | undefined
  while (at < parts.length) {
    const step = steps[next]
    if (step === ANY) retry = { at, next: ++next }
    else if (step?.(parts[at] ?? '')) {
      at++
      next++
    } else if (retry) {
      retry.at++
      ;({ at, next } = retry)
    } else return false
  }
  return steps.slice(next).every((step) => step === ANY)
}

function leadsBelow(folders: string[], steps: readonly Step[]): boolean {
  for (const [depth, folder] of folders.entries()) {
    const step = steps[depth]
    if (step === ANY) return true
    if (!step?.(folder)) return false
  }
  return folders.length < steps.length
}
