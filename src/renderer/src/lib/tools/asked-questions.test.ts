/*
 * Gives malformed options to `readQuestions` and compares them as drawn text.
 */
import { expect, test } from 'vitest'
import { readQuestions } from './asked-questions.ts'

test.each([
  ['a label alone', ['Red'], ['Red: ']],
  ['a description that is no text', [{ label: 'Red', description: { hex: 'f00' } }], ['Red: {"hex":"f00"}']],
  ['an option that has just begun', [{ label: 'Red' }, {}, null], ['Red: ']],
  ['no list', 'Red', []],
])('options that a model gives as %s can be drawn', (_name, options, shown) => {
  // The second entry has no `question`, so it is left out and does not disturb the first.
  const [asked] = readQuestions([{ question: 'Which?', options }, { options }])
  expect(asked?.options?.map(({ label, description }) => `${label}: ${description}`)).toEqual(shown)
})
