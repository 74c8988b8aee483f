import { expect, test } from 'vitest'
import { tellOutsiders } from './outside-text.ts'

test.each([
  ['通义千问（套餐） 拒绝了此 API Key。（Incorrect (sk-abc) key）', '通义千问（套餐） 拒绝了此 API Key。'],
  ['Qwen (plan) refused the key. (Bad key sk-abc. (See the docs))', 'Qwen (plan) refused the key.'],
  ['Ours refused (sk-abc)', 'Ours refused'],
])('people in a chat read what went wrong, and no word of the service: %s', (failure, told) => {
  expect(tellOutsiders(failure)).toBe(told)
})
