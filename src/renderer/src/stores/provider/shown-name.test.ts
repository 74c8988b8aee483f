/*
 * Checks that the shown name of a provider follows the language set in `texts`, and that the list
 * of its names holds the English and the Chinese one, whichever of them is stored.
 */
import { expect, test } from 'vitest'
import { openPage } from '#tests/support/page-modules.ts'

// Static imports would run before this call, so the modules that need the page are imported
// dynamically after it.
openPage('http://localhost/')
const { texts } = await import('../../locales/texts.ts')
const { providerNames, shownProviderName } = await import('./shown-name.ts')

const qwen = { name: '通义千问（套餐）', builtinId: 'qwen-coding' }

test.each([
  ['en', qwen, 'Qwen (plan)'],
  ['zh', qwen, '通义千问（套餐）'],
  ['en', { name: '我们的' }, '我们的'],
])('in %s, %j is called "%s"', async (language, provider, name) => {
  await texts.changeLanguage(language)
  expect(shownProviderName(provider)).toBe(name)
})

test('a provider is found by either name, whichever is shown', () => {
  for (const name of ['Qwen (plan)', '通义千问（套餐）'])
    expect(providerNames({ ...qwen, name })).toEqual(expect.arrayContaining(['Qwen (plan)', qwen.name]))
})
