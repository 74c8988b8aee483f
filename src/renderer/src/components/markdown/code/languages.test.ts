/*
 * Checks how names and paths lead to a language.
 */
import { expect, test } from 'vitest'
import { detectLang, normalizeLanguage } from './languages.ts'

// "constructor" comes back unchanged because the names are looked up in a Map, which has no
// inherited keys.
test.each([
  [' TS ', 'typescript'],
  ['Shell', 'bash'],
  ['HTML', 'markup'],
  ['rs', 'rust'],
  ['Dockerfile', 'docker'],
  ['', 'plaintext'],
  ['diff', 'diff'],
  ['constructor', 'constructor'],
])('the language "%s" is %s', (name, id) => expect(normalizeLanguage(name)).toBe(id))

// In "conf.d/name" the last dot leaves "d/name", which is no known ending.
test.each([
  ['App.TSX', 'tsx'],
  ['Dockerfile', 'text'],
  ['deploy.Dockerfile', 'docker'],
  ['.env', 'bash'],
  ['archive.tar.gz', 'text'],
  ['conf.d/name', 'text'],
])('%s holds %s', (path, language) => expect(detectLang(path)).toBe(language))
