/*
 * Checks where provider keys end up as the page's store, the protected storage and `config.json`
 * change hands between starts. Each test starts an application on a prepared file, loads the
 * page's modules afresh, and then compares the keys in the store with the text of the file. The
 * helpers share the variables below: a keyring has to be started before `startWithProviders`,
 * which passes its environment on, and `loadPage` needs an application that already runs.
 */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import type { Application } from '#tests/support/application.ts'
import { type Keyring, startKeyring } from '#tests/support/keyring.ts'
import { openPage, startApplicationForPage } from '#tests/support/page-modules.ts'
import { SOON } from '#tests/support/soon.ts'

/** Windows always has a keyring, and never locks it, so these tests run on Linux. */
const testOnLinux = test.runIf(process.platform === 'linux')
let keyring: Keyring | undefined
let another: Keyring | undefined
let app: Application
let closePage: (() => void) | undefined
afterEach(async () => {
  closePage?.()
  await app.close()
  await Promise.all([keyring?.close(), another?.close()])
  // A test that starts no keyring would otherwise hand the environment of a closed one to its
  // application.
  keyring = undefined
  another = undefined
})

/** Starts the application on the file of an earlier version, which kept the keys in it. */
async function startWithProviders(...providers: object[]) {
  // The spread comes last, so what a test gives replaces these defaults.
  const stored = providers.map((provider) => ({ name: 'Mine', type: 'openai-chat', models: [], ...provider }))
  const config = { 'Zenthari-providers': { state: { providers: stored }, version: 0 } }
  const files = { 'config.json': JSON.stringify(config) }
  app = await startApplicationForPage({ files, env: keyring?.env })
}

async function loadPage() {
  closePage?.()
  // Modules keep state, such as the set of refused attempts. The imports have to follow this reset
  // and be dynamic, so that they all share one new `ipcClient`.
  vi.resetModules()
  const { ipcClient } = await import('../ipc-client.ts')
  closePage = ipcClient.close
  const { onSecretsRefused, retryRefusedSecrets } = await import('./refusals.ts')
  const hearRefusal = vi.fn()
  onSecretsRefused(hearRefusal)
  const providers = await import('../../../stores/provider-store.ts')
  // The presets are merged, and so written, before the protected storage has answered.
  providers.initProviderStore()
  await providers.useProviderStore.persist.rehydrate()
  await providers.recallProviderSecrets()
  const { getState } = providers.useProviderStore
  return {
    ipcClient,
    hearRefusal,
    retryRefusedSecrets,
    getState,
    keysOf: (...ids: string[]) =>
      ids.map((id) => getState().providers.find((provider) => provider.id === id)?.apiKey),
  }
}

/**
 * Modules that are already loaded belong to the closed connection, so a test calls `loadPage`
 * again after this.
 */
async function restart(env?: Record<string, string>) {
  closePage?.()
  app = await app.restart(env)
  openPage(app.address)
}

const configFile = () => readFile(join(app.dataDir, 'config.json'), 'utf8')

testOnLinux('a key that an earlier version left in the file moves to the keyring', async () => {
  keyring = await startKeyring()
  await startWithProviders(
    { id: 'old', apiKey: 'left-key', oauth: { accessToken: 'left-token' } },
    { id: 'newer', apiKey: 'left-over' },
  )
  // The file has "left-over" for this provider. The stored key differs from it and wins, and the
  // copy in the file is dropped.
  await app.invoke('SecretStore.set', { owner: 'newer', field: 'apiKey', value: 'newer-key' })
  // The second round starts from a file without keys, so the values can come only from the
  // keyring.
  for (const _start of ['moves them', 'finds them']) {
    const { getState, keysOf } = await loadPage()
    expect(keysOf('old', 'newer')).toEqual(['left-key', 'newer-key'])
    expect(getState().providers[0]?.oauth?.accessToken).toBe('left-token')
    await vi.waitFor(async () => expect(await configFile()).not.toMatch(/left-(key|token|over)/), SOON)
  }
})

testOnLinux(
  'without a keyring it stays in the file, its only lasting place, until the user replaces it',
  async () => {
    await startWithProviders({ id: 'old', apiKey: 'left-key' })
    for (const name of ['First page', 'Reloaded page']) {
      const { getState, keysOf } = await loadPage()
      expect(keysOf('old')).toEqual(['left-key'])
      // The new name forces a write of the file, which shows that writing keeps the key there.
      getState().updateProvider('old', { name })
      await vi.waitFor(async () => expect(await configFile()).toContain(name), SOON)
      expect(await configFile()).toContain('left-key')
    }
    await restart()
    const { getState, keysOf } = await loadPage()
    expect(keysOf('old')).toEqual(['left-key'])
    getState().updateProvider('old', { apiKey: 'typed-key' })
    // The typed key differs from the one left in the file, so `canLeaveFile` lets the old copy go
    // even though the new key lasts only for this run.
    await vi.waitFor(async () => expect(await configFile()).not.toContain('left-key'), SOON)
    expect(await configFile()).not.toContain('typed-key')
  },
)

testOnLinux('a locked keyring loses no key and is reported; once open, it keeps them all', async () => {
  keyring = await startKeyring()
  await startWithProviders({ id: 'locked' }, { id: 'other', apiKey: 'left-key' })
  await app.invoke('SecretStore.set', { owner: 'locked', field: 'apiKey', value: 'kept' })
  await keyring.lock()

  const { ipcClient, getState, keysOf, hearRefusal, retryRefusedSecrets } = await loadPage()
  expect(hearRefusal).toHaveBeenCalled()
  // Forgets the refusals of the load, so that the next one heard comes from saving the typed key.
  hearRefusal.mockClear()
  const added = getState().providers.find(({ builtinId }) => builtinId === 'openai')?.id ?? ''
  getState().updateProvider(added, { apiKey: 'typed-key' })
  await vi.waitFor(() => expect(hearRefusal).toHaveBeenCalled(), SOON)
  // The empty text means "not known yet": `isSaved` accepts it while `stored` is undefined, so no
  // delete is sent for the locked key.
  expect(keysOf('locked', 'other', added)).toEqual(['', 'left-key', 'typed-key'])
  // The file is the only place of this key so far.
  expect(await configFile()).toContain('left-key')
  expect(await configFile()).not.toContain('typed-key')

  await keyring.unlock()
  await vi.waitFor(async () => {
    // The attempts are not awaited, and one that is refused again registers itself anew, so each
    // round asks once more.
    retryRefusedSecrets()
    expect(await ipcClient.invoke('SecretStore.get', { owner: added, field: 'apiKey' })).toBe('typed-key')
    expect(keysOf('locked', 'other', added)).toEqual(['kept', 'left-key', 'typed-key'])
    expect(await configFile()).not.toContain('left-key')
  }, SOON)
})

testOnLinux.each([
  ['without the keyring', async () => undefined],
  ['with another keyring', startKeyring],
])('a start %s, in which a provider is added, leaves every key where it is', async (_name, startAnother) => {
  keyring = await startKeyring()
  another = await startAnother()
  await startWithProviders({ id: 'old' })
  await app.invoke('SecretStore.set', { owner: 'old', field: 'apiKey', value: 'kept' })
  await restart(another?.env ?? {})
  const { getState, keysOf } = await loadPage()
  // A null answer for a key with no copy in the file leaves `stored` undefined, so the empty value
  // neither deletes the key nor writes an empty text that would mean "none".
  expect(keysOf('old')).toEqual([''])
  getState().addProvider({
    id: 'new',
    name: 'Added',
    type: 'openai-chat',
    apiKey: 'typed-key',
    baseUrl: '',
    enabled: true,
    models: [],
    createdAt: 1,
  })
  await vi.waitFor(async () => expect(await configFile()).toContain('Added'), SOON)
  await restart(keyring.env)
  // The typed key never reached this keyring or the file, so "new" comes back empty.
  expect((await loadPage()).keysOf('old', 'new')).toEqual(['kept', ''])
})
