/*
 * Feeds tagged strings to the two tag functions and block lists to normalizeStructuredBlocks, and
 * compares the whole result. The small builders make the expected segments and the input blocks,
 * so that each row reads as input beside outcome.
 */
import { expect, test } from 'vitest'
import type { ContentBlock } from '../../base/api/messages.ts'
import { normalizeStructuredBlocks } from './normalize-blocks.ts'
import { parseThinkTags, stripThinkTags } from './think-tags.ts'

const text = (content: string) => ({ type: 'text' as const, content })
const think = (content: string, closed = true) => ({ type: 'think' as const, content, closed })

// In the nested row the section runs from the first opening tag to the nearest closing one, and
// the inner marker is then dropped, which gives "ab". Blank text around a thought makes no
// segment.
test.each([
  ['Hello', [text('Hello')]],
  ['a</think>b', [text('ab')]],
  ['<think>x</think>y', [think('x'), text('y')]],
  ['pre <THINK>x', [text('pre '), think('x', false)]],
  ['< think >x< / think >', [think('x')]],
  ['<think>a<think>b</think>c', [think('ab'), text('c')]],
  ['  <think>x</think>  ', [think('x')]],
  ['<think></think>Answer', [think(''), text('Answer')]],
])('%s', (written, segments) => expect(parseThinkTags(written)).toEqual(segments))

test.each([
  ['Hi <think>x</think>there', 'Hi there'],
  ['<think>still thinking', ''],
  ['a</think>b', 'ab'],
])('without its reasoning: %s', (written, answer) => expect(stripThinkTags(written)).toBe(answer))

const says = (written: string): ContentBlock => ({ type: 'text', text: written })
/**
 * A time left out, or zero, adds no key to the block.
 */
const thinks = (thinking: string, startedAt?: number, completedAt?: number): ContentBlock => ({
  type: 'thinking',
  thinking,
  ...(startedAt && { startedAt }),
  ...(completedAt && { completedAt }),
})
const call: ContentBlock = { type: 'tool_use', id: '1', name: 'Read', input: {} }

// A blank thought leaves no block, so the texts on both sides of it join.
test.each([
  ['texts join', [says('Hello '), says('world')], [says('Hello world')]],
  [
    'beside thinking they are trimmed',
    [thinks('a'), says('Hello '), says('world')],
    [thinks('a'), says('Helloworld')],
  ],
  ['thoughts join, from first to last', [thinks('a', 1, 2), thinks('b', 3, 4)], [thinks('a\nb', 1, 4)]],
  ['a call parts texts', [says('a'), call, says('b')], [says('a'), call, says('b')]],
  ['a blank thought does not', [says('a'), thinks(' '), says('b')], [says('ab')]],
])('%s', (_name, blocks, expected) => expect(normalizeStructuredBlocks(blocks)).toEqual(expected))
