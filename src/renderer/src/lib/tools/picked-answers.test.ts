/*
 * Replays clicks through togglePick, starting with no picks and a text already typed, then checks
 * isAnswered and collectAnswers on the outcome. Since the text is there from the start, the rows
 * also show when it is ignored.
 */
import { expect, test } from 'vitest'
import type { PickedAnswer } from '../../stores/question-store.ts'
import { collectAnswers, isAnswered, NO_ANSWER, OTHER, togglePick } from './picked-answers.ts'

const ONE = { question: 'Which?', options: [{ label: 'A' }, { label: 'B' }] }
const SEVERAL = { ...ONE, multiSelect: true }
const FREE = { question: 'What?' }

// The last column holds the collected answers by the question's index; undefined means that the
// question still counts as unanswered, and collecting is then not checked.
test.each([
  ['one choice replaces the other', ONE, ['A', 'B'], '', { 0: 'B' }],
  ['a second click takes it back', ONE, ['A', 'A'], '', undefined],
  ['an option replaces "Other"', ONE, [OTHER, 'A'], 'x', { 0: 'A' }],
  ['"Other" needs its text', ONE, ['A', OTHER], ' ', undefined],
  ['the text alone', ONE, ['A', OTHER], ' x ', { 0: 'x' }],
  ['several keep their order, the text comes last', SEVERAL, ['B', OTHER, 'A'], 'x', { 0: ['B', 'A', 'x'] }],
  ['several with a blank "Other"', SEVERAL, ['A', OTHER], '', undefined],
  ['a question without options', FREE, [], 'x', { 0: 'x' }],
  ['a blank answer', FREE, [], ' ', undefined],
])('%s', (_name, question, clicks, text, answers) => {
  const answer = clicks.reduce<PickedAnswer>((before, pick) => togglePick(question, before, pick), {
    ...NO_ANSWER,
    text,
  })
  expect(isAnswered(question, answer)).toBe(answers !== undefined)
  if (answers) expect(collectAnswers([question], [answer])).toEqual(answers)
})
