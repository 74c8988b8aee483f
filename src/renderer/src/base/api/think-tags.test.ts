import { expect, test } from 'vitest'
import { parseThinkTags, stripThinkTags } from './think-tags.ts'

const text = (content: string) => ({ type: 'text' as const, content })
const think = (content: string, closed = true) => ({ type: 'think' as const, content, closed })

test.each([
  ['Hello', [text('Hello')], 'Hello'],
  ['<think>x</think>y', [think('x'), text('y')], 'y'],
  ['  < THINK >x< / think >  ', [think('x')], ''],
  ['<think>a<think>b</think>c', [think('ab'), text('c')], 'c'],
  ['<think></think><think>x</think>y', [think(''), think('x'), text('y')], 'y'],
  ['<think>still', [think('still', false)], ''],
  // An answer that is about the tags loses nothing.
  ['Put <think> before it.', [text('Put <think> before it.')], 'Put <think> before it.'],
  ['a</think>b', [text('a</think>b')], 'a</think>b'],
  ['`<think>` opens it', [text('`<think>` opens it')], '`<think>` opens it'],
  [
    '<think>Is `</think>` meant?\n```\n</think>\n```\nYes.</think>Use `</think>`, <think>',
    [think('Is `</think>` meant?\n```\n</think>\n```\nYes.'), text('Use `</think>`, <think>')],
    'Use `</think>`, <think>',
  ],
])('%s', (written, segments, answer) => {
  expect(parseThinkTags(written)).toEqual(segments)
  expect(stripThinkTags(written)).toBe(answer)
})
