/*
 * Checks how neighbouring blocks of a message are joined for drawing. Small helpers build the
 * blocks, and each row gives a list of them with the list expected.
 */
import { expect, test } from 'vitest'
import type { ContentBlock } from '../../base/api/messages.ts'
import { normalizeStructuredBlocks } from './normalize-blocks.ts'

const says = (written: string): ContentBlock => ({ type: 'text', text: written })
/**
 * A time that is not given leaves no key behind, so a thought without times equals one that never
 * had any.
 */
const thinks = (thinking: string, startedAt?: number, completedAt?: number): ContentBlock => ({
  type: 'thinking',
  thinking,
  ...(startedAt && { startedAt }),
  ...(completedAt && { completedAt }),
})
const call: ContentBlock = { type: 'tool_use', id: '1', name: 'Read', input: {} }

// The phase of "Done." puts a blank line before it, but the joined block keeps the fields of the
// first, so no phase is expected. A blank thought is skipped before it is added: the text behind
// it still finds "a" as the last block, and they join to "ab".
test.each([
  ['texts join', [says('Hello '), says('world')], [says('Hello world')]],
  [
    'a comment stands apart from the answer',
    [says('I look.'), { ...says('Done.'), phase: 'final_answer' }],
    [says('I look.\n\nDone.')],
  ],
  [
    'a thought that is also written out shows once',
    [thinks('a'), says('<think>a</think>b')],
    [thinks('a'), says('b')],
  ],
  ['its closing tag may be left over', [thinks('a'), says('\n</think>b')], [thinks('a'), says('b')]],
  [
    'behind a thought, tags that are only mentioned stay',
    [thinks('a'), says('Write <think> and </think>.')],
    [thinks('a'), says('Write <think> and </think>.')],
  ],
  ['thoughts join, from first to last', [thinks('a', 1, 2), thinks('b', 3, 4)], [thinks('a\nb', 1, 4)]],
  ['a call parts texts', [says('a'), call, says('b')], [says('a'), call, says('b')]],
  ['a blank thought does not', [says('a'), thinks(' '), says('b')], [says('ab')]],
])('%s', (_name, blocks, expected) => expect(normalizeStructuredBlocks(blocks)).toEqual(expected))
