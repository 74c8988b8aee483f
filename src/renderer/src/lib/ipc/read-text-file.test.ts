import { expect, test } from 'vitest'
import { parseReadError } from './read-text-file.ts'

test.each([
  ['{"error":"Error: ENOENT"}', 'Error: ENOENT'],
  ['\n{ "error": "gone" }\n', 'gone'],
  ['{"error":"gone","code":2}', undefined],
  ['{"error":"  "}', undefined],
  ['{"error":7}', undefined],
  ['{"error":"cut', undefined],
  ['{"name":"package"}', undefined],
])('the text %j has the error %j', (text, error) => expect(parseReadError(text)).toBe(error))
