/*
 * Starts the application with an old settings file and a keyring, opens the page twice, and checks
 * the store, then the file after a change, then the store again. Each opening loads the store's
 * module anew, so what the second one shows was not left over in memory.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { startKeyring } from '#tests/support/keyring.ts'
import { startApplicationForPage } from '#tests/support/page-modules.ts'
import { SOON } from '#tests/support/soon.ts'

const testOnLinux = test.runIf(process.platform === 'linux')

testOnLinux('keys leave the settings file for the keyring, and the rest comes back as it was', async () => {
  // The settings as earlier versions wrote them.
  const state = { theme: 'dark', webSearchApiKey: 'search key', systemPrompt: 5 }
  // `other` stands for entries that do not belong to the store and must outlast its writing.
  const settings = { apiKey: 'old key', other: 1, 'mendril-settings': { state, version: 0 } }

  const keyring = await startKeyring()
  const files = { 'settings.json': JSON.stringify(settings) }
  const app = await startApplicationForPage({ files, env: keyring.env })
  try {
    const openPage = async () => {
      vi.resetModules()
      const { loadFallbackKey, recallSettingsSecrets, useSettingsStore } = await import('./settings-store.ts')
      loadFallbackKey()
      await useSettingsStore.persist.rehydrate()
      await recallSettingsSecrets()
      // `loadFallbackKey` returns no promise, so the key itself is waited for.
      await vi.waitUntil(() => useSettingsStore.getState().apiKey, SOON)
      return useSettingsStore
    }
    const store = await openPage()
    expect(store.getState()).toMatchObject({
      apiKey: 'old key',
      theme: 'dark',
      webSearchApiKey: 'search key',
      webSearchTimeout: 30000,
      // The file holds a number here instead of a text.
      systemPrompt: '',
    })

    store.getState().updateSettings({ apiKey: 'typed key', skillsMarketApiKey: 'market key', temperature: 0 })
    // The file is written some time after the change, so the check is repeated until it holds.
    // `kept` is the state without keys and actions.
    await vi.waitFor(async () => {
      const { apiKey, skillsMarketApiKey, webSearchApiKey, updateSettings, resetSettings, ...kept } =
        store.getState()
      expect(JSON.parse(await readFile(join(app.dataDir, 'settings.json'), 'utf8'))).toEqual({
        other: 1,
        'mendril-settings': { state: kept, version: 0 },
      })
    }, SOON)

    // `typed key` was in the store alone, since `partialize` leaves `apiKey` out;
    // `loadFallbackKey` brings back the old one.
    expect((await openPage()).getState()).toMatchObject({
      apiKey: 'old key',
      temperature: 0,
      webSearchApiKey: 'search key',
      skillsMarketApiKey: 'market key',
    })
  } finally {
    await app.close()
    await keyring.close()
  }
})
