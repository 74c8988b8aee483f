/*
 * Checks which pattern wins for a model id, and in which order findMaker asks its three sources.
 */
import { expect, test } from 'vitest'
import { detectModelIconKey, findMaker } from './model-icon.ts'

// A name that fits two patterns goes to the earlier one, as "deepseek-qwen" does; "step-2" fits
// none, since a digit must follow "step" directly.
test.each([
  ['gpt-4o', 'openai'],
  ['openai/gpt-5', 'openai'],
  ['o4-mini', 'openai'],
  ['o1-preview', undefined],
  ['chatgpt-4o-latest', undefined],
  ['anthropic/claude-sonnet-4-20250514', 'claude'],
  ['GLM-4.6', 'chatglm'],
  ['meta-llama/llama-3.1-8b', 'meta'],
  ['step-2', undefined],
  ['step2', 'stepfun'],
  ['deepseek-qwen', 'deepseek'],
  ['gemma-2', undefined],
])('%s is made by %s', (id, key) => expect(detectModelIconKey(id)).toBe(key))

test('the icon of the record comes first, then the name, then the provider', () => {
  const all = { icon: 'bigmodel', modelId: 'gpt-4o', providerBuiltinId: 'deepseek' }
  expect(findMaker(all)).toBe('zhipu')
  // Plain objects inherit "constructor", so it must not count as a known icon, and the model id
  // decides.
  expect(findMaker({ ...all, icon: 'constructor' })).toBe('openai')
  expect(findMaker({ providerBuiltinId: 'deepseek', modelId: 'something' })).toBe('deepseek')
  expect(findMaker({ modelId: 'something' })).toBeUndefined()
})
