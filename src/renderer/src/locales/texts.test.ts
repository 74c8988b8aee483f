/*
 * Checks the texts as the screens get them: that both languages match, that a change of settings
 * takes effect, and how values and missing keys are treated. The tests share one application and
 * one settings store, and they depend on their order: the second starts in Chinese and leaves
 * English behind, which the later ones expect.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { Application } from '#tests/support/application.ts'
import { startApplicationForPage } from '#tests/support/page-modules.ts'

let app: Application
let texts: typeof import('./texts.ts').texts
let settings: typeof import('../stores/settings-store.ts').useSettingsStore

beforeAll(async () => {
  app = await startApplicationForPage()
  // Has to come before `texts.ts` is imported, which writes the language onto the document as it
  // loads.
  vi.stubGlobal('document', { documentElement: {} })
  // Imported here and not at the top, since `texts.ts` reads settings and `localStorage` while
  // loading, and the application must have started by then.
  texts = (await import('./texts.ts')).texts
  settings = (await import('../stores/settings-store.ts')).useSettingsStore
})
afterAll(() => app.close())

test('both languages hold every text, with the same placeholders', () => {
  // Maps the path of each text to its placeholders, so that one comparison finds both a missing
  // key and a differing placeholder.
  const placeholders = (language: string) =>
    Object.fromEntries(listTexts(texts.getDataByLanguage(language) ?? {}).map(placeholdersOf))
  expect(placeholders('zh')).toEqual(placeholders('en'))
})

test('a text follows the language of the settings at once, and so does the document', () => {
  const read = () => [texts.t('action.cancel'), document.documentElement.lang]
  expect(read()).toEqual(['取消', 'zh'])
  // Nothing is awaited: the store tells its subscriber in `texts.ts`, which changes the language
  // before the next line reads it.
  settings.getState().updateSettings({ language: 'en' })
  expect(read()).toEqual(['Cancel', 'en'])
  // The settings do not offer this language, but an edited settings file can hold it.
  settings.getState().updateSettings({ language: 'fr' as 'en' })
  // There are no resources for "fr", so `fallbackLng` supplies the English text.
  expect(texts.t('action.cancel')).toBe('Cancel')
  settings.getState().updateSettings({ language: 'en' })
})

test('values are filled in once and as they are', () => {
  // The content looks like a placeholder, a replacement pattern and a nested key. All three must
  // survive, since values are put in by a function in a single pass.
  const result = (error?: boolean) =>
    texts.t('contextCompression.toolResultLog', { ns: 'agent', error, content: '<b>{{error}} $& $t(x)' })
  // A section stays for exactly `true`, so `false` and no value both drop it. A missing count
  // leaves its placeholder and the plural, while `null` becomes nothing.
  expect([
    result(true),
    result(false),
    result(),
    texts.t('topbar.errorsCount', { ns: 'layout', count: 1 }),
    texts.t('topbar.errorsCount', { ns: 'layout' }),
    texts.t('sidebar.copyOf', { ns: 'layout', title: null }),
  ]).toEqual([
    '[Tool Result ERROR]: <b>{{error}} $& $t(x)',
    '[Tool Result]: <b>{{error}} $& $t(x)',
    '[Tool Result]: <b>{{error}} $& $t(x)',
    '1 error',
    '{{count}} errors',
    ' (copy)',
  ])
})

test('a key without a text gives the default, else itself, and is looked for in no other namespace', () => {
  // The default is filled like any text. "action.cancel" exists in the common namespace but not in
  // "layout", and "action" is a group rather than a text, so its key comes back.
  expect([
    texts.t('topbar.none', 'Help {{name}}', { ns: 'layout', name: 'Center' }),
    texts.t('action.cancel', { ns: 'layout', defaultValue: 'None' }),
    texts.t('plugin.wsUrl' as 'plugin.title', { ns: 'settings' }),
    texts.t('action' as 'action.cancel'),
  ]).toEqual(['Help Center', 'None', 'plugin.wsUrl', 'action'])
})

function listTexts(node: object, path = ''): [path: string, text: string][] {
  // Flattens the tree into dotted paths: `{ action: { cancel: 'Cancel' } }` gives
  // `['action.cancel', 'Cancel']`.
  return Object.entries(node).flatMap(([name, value]) =>
    typeof value === 'string' ? [[path + name, value]] : listTexts(value, `${path}${name}.`),
  )
}

/** Answers no list for an empty text, so that the comparison finds texts that are missing. */
function placeholdersOf([path, text]: [string, string]) {
  // Sorted, because languages may order their placeholders differently. Repeats count, and so do
  // the marks `{{#if error}}` and `{{/if}}`.
  return [path, text && (text.match(/\{\{.*?\}\}/g) ?? []).sort()]
}
