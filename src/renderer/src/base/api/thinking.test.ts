import { expect, test } from 'vitest'
import { effortFor } from './thinking.ts'

const config = { bodyParams: {}, defaultReasoningEffort: 'medium' }
const levels = ['low', 'medium', 'high']

test.each([
  ['stays where the model knows it', 'high', { ...config, reasoningEffortLevels: levels }, 'high'],
  [
    'is the default where only another model does',
    'xhigh',
    { ...config, reasoningEffortLevels: levels },
    'medium',
  ],
  ['is the only one there is', 'xhigh', { bodyParams: {}, reasoningEffortLevels: ['high'] }, 'high'],
  ['stays for a model without levels', 'xhigh', config, 'xhigh'],
])('the chosen effort %s', (_name, chosen, model, expected) => {
  expect(effortFor(model, chosen)).toBe(expected)
})
