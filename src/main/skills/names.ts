/**
 * Names of skills and of their files. What comes from elsewhere may have been made for the rules of another system, where
 * "x:y", "con" or "a\..\b" mean something else than one file.
 */
import { posix } from 'node:path'
import { INVISIBLE_CHARACTERS } from '#shared/invisible-characters.ts'

/**
 * Names that mean devices on Windows, and those of Git's folder: the settings in it can start programs, whenever somebody
 * asks for the state of the repository.
 */
const RESERVED = /^(?:con|prn|aux|nul|com\d|lpt\d)(?:\.|$)|^(?:\.git|git~\d)$/i
// biome-ignore lint/suspicious/noControlCharactersInRegex: no system takes them for what they are
const SPECIAL = /[\\/:*?"<>|\u0000-\u001f\u007f]/

/** With an invisible character, a name looks like another one. */
const INVISIBLE = new RegExp(INVISIBLE_CHARACTERS, 'u')

/** Whether a name means one file or folder on every system, and can be told from every other one by its looks. */
export const isPlainName = (name: string): boolean =>
  name !== '' &&
  name.length <= 200 &&
  ![SPECIAL, INVISIBLE, /[. ]$|^ /, RESERVED].some((pattern) => pattern.test(name))

/** Letters and signs that look like a Latin letter, each group with that letter. */
const DOUBLES: [string, string][] = [
  ['аɑα', 'a'],
  ['сϲ', 'c'],
  ['ԁ', 'd'],
  ['еҽ', 'e'],
  ['ɡ', 'g'],
  ['һ', 'h'],
  ['іıι1l|', 'i'],
  ['ј', 'j'],
  ['к', 'k'],
  ['мm', 'm'],
  ['ոп', 'n'],
  ['оοօ0', 'o'],
  ['рρ', 'p'],
  ['ԛ', 'q'],
  ['г', 'r'],
  ['ѕ', 's'],
  ['тτ', 't'],
  ['υ', 'u'],
  ['νѵ', 'v'],
  ['ԝω', 'w'],
  ['хχ', 'x'],
  ['уγ', 'y'],
  ['_ .', '-'],
]
const LOOKS = new Map(DOUBLES.flatMap(([letters, latin]) => [...letters].map((letter) => [letter, latin])))

/** Two names with the same looks are taken for one. */
export const looksOf = (name: string): string =>
  [...name.normalize('NFKC').toLowerCase()].map((letter) => LOOKS.get(letter) ?? letter).join('')

/** Latin words hold no Cyrillic or Greek letters, unless somebody is to be deceived. */
export const hasForeignLetters = (name: string): boolean =>
  /\p{Script=Latin}/u.test(name) && /[\p{Script=Cyrillic}\p{Script=Greek}]/u.test(name)

/** Whether a name means one folder on this system, whatever its user has called it. */
export const isFolderName = (name: unknown): name is string =>
  typeof name === 'string' &&
  (process.platform === 'win32'
    ? isPlainName(name)
    : !['', '.', '..'].includes(name) && !/[/\\\0]/.test(name))

/** A path within a skill, with "/" between its names. */
export const isInnerPath = (path: unknown): path is string =>
  typeof path === 'string' && path.split('/').every(isPlainName)

/** A `skill.md` in small letters counts as well. It has to be renamed, since not every system would find it. */
export const isSkillFile = (path: string) => /^skill\.md$/i.test(path)

export function endingOf(path: string): string {
  return posix.extname(posix.basename(path)).toLowerCase() || 'unknown'
}
