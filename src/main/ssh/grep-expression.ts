/** Translates the expressions of agents, which are those of JavaScript, for the `grep` of a server. */
import { createContext, Script } from 'node:vm'
import { createLineMatcher } from '../ipc/fs/match-lines.ts'

/** Lines of Windows end with a carriage return, which "$" has to allow for. */
const LINE_END = '\r?$'

export const toPerl = (expression: string) =>
  expression
    .replace(/\\u([\da-f]{4})|\\./gi, (token, code?: string) => (code ? `\\x{${code}}` : token))
    .replace(/\\.|\[(?:\\.|[^\]\\])*\]|\$/gs, (token) => (token === '$' ? LINE_END : token))

const CLASSES: Record<string, string> = { d: '0-9', w: '[:alnum:]_', s: '[:space:]', t: '\t' }

/**
 * For a `grep` without `-P`. An expression that cannot be translated becomes an empty one, which finds every line;
 * `createFinder` then checks each of them here.
 */
export function toExtended(expression: string): string {
  if (/\(\?(?!:)|\\(?![bBdDwWsSt]|\W)|\[(?:\\.|[^\]\\])*?(?:\\[DWS]|-[^\0-\x7f])/.test(expression)) return ''
  return expression.replace(
    /\\(.)|\(\?:|\{(?!\d)|([*+?}])\?|\[(?:\\.|[^\]\\])*\]|\$/gs,
    (token, escaped?: string, repeated?: string) => {
      if (repeated) return repeated
      if (escaped) {
        const letters = CLASSES[escaped.toLowerCase()]
        if (!letters) return token
        return escaped in CLASSES ? `[${letters}]` : `[^${letters}]`
      }
      if (token === '(?:') return '('
      if (token === '{') return '\\{'
      return token === '$' ? LINE_END : toExtendedClass(token)
    },
  )
}

const ENGLISH = Array.from({ length: 0x7f }, (_, code) => String.fromCharCode(code + 1))

/**
 * Writes the letters of a class one by one, since `grep -E` takes a backslash in a class for a letter. With "]" first and
 * "^" and "-" last, each stands for itself.
 */
function toExtendedClass(source: string): string {
  const not = source.startsWith('[^') ? '^' : ''
  const expression = new RegExp(source)
  const english = ENGLISH.filter((letter) => letter !== '\n' && expression.test(letter) !== Boolean(not))
  const place = (letter: string) => (letter === ']' ? -1 : '^-'.indexOf(letter) + 1)
  const foreign = source.match(/[^\0-\x7f]/g) ?? []
  const letters = [...foreign, ...english].sort((one, other) => place(one) - place(other)).join('')
  return letters && (not || !letters.startsWith('^')) ? `[${not}${letters}]` : '.'
}

const LONGEST_LOOK_MS = 1000
const LOOK = new Script('lines.map(findIn)')

/** Tells where each line matches first, or -1. It gives up for good with an expression that would run for years. */
export function createFinder(expression: string): (lines: string[]) => number[] | undefined {
  const context = createContext({ findIn: createLineMatcher(expression) })
  let isTooHard = false
  return (lines) => {
    if (isTooHard) return undefined
    try {
      return LOOK.runInContext(Object.assign(context, { lines }), { timeout: LONGEST_LOOK_MS })
    } catch {
      isTooHard = true
      return undefined
    }
  }
}
