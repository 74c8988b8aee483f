/*
 * Drives the secret store of a started application through its channel, on Linux only, against a
 * keyring that answers, is locked or is absent. The tests share `app` and `keyring`, which are
 * closed after each one. A restart puts a new application in `app`, so later calls show what has
 * outlasted the old one.
 */
import { once } from 'node:events'
import { existsSync, readFileSync } from 'node:fs'
import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { type Application, startApplication } from '#tests/support/application.ts'
import { type Keyring, startKeyring } from '#tests/support/keyring.ts'
import { SOON } from '#tests/support/soon.ts'
import { unlessMissing } from '../../unless-missing.ts'

const key = { owner: 'provider', field: 'apiKey' }
let app: Application
let keyring: Keyring | undefined
afterEach(async () => {
  await app.close()
  await keyring?.close()
  // The case without a keyring reads `keyring?.env`, and would otherwise get the settings of one
  // already closed.
  keyring = undefined
})

const testOnLinux = test.runIf(process.platform === 'linux')

testOnLinux('a secret outlives the application, and only in the keyring', async () => {
  keyring = await startKeyring()
  app = await startApplication({ env: keyring.env })
  // 14 bytes 600 times are 8,400, more than one entry takes. They are stored as 2,400, 2,398,
  // 2,400 and 1,202 bytes: the second piece is shorter because its end would have cut 字.
  const long = 'geheim 漢字 '.repeat(600)
  expect(await app.invoke('SecretStore.get', key)).toBeNull()
  expect(await app.invoke('SecretStore.isLasting')).toBe(true)
  expect(await app.invoke('SecretStore.set', { ...key, value: long })).toBe(true)
  app = await app.restart()
  // The user enters a key and quits.
  app.send('SecretStore.set', { ...key, field: 'other', value: 'geheim' })
  await app.invoke('AppInfo.ping')
  app = await app.restart()
  expect(await app.invoke('SecretStore.get', key)).toBe(long)
  await app.invoke('SecretStore.set', { ...key, value: 'geheim' })
  expect(await app.invoke('SecretStore.get', key)).toBe('geheim')
  // Joined by a bare slash, the first two would share one account. Escaped they are `a%2Fb/c`,
  // `a/b%2Fc` and `a%252Fb/c`. All are written before one is read, so that a clash would show.
  const alike = [
    { owner: 'a/b', field: 'c' },
    { owner: 'a', field: 'b/c' },
    { owner: 'a%2Fb', field: 'c' },
  ]
  for (const name of alike) await app.invoke('SecretStore.set', { ...name, value: JSON.stringify(name) })
  for (const name of alike) expect(await app.invoke('SecretStore.get', name)).toBe(JSON.stringify(name))
  await app.invoke('SecretStore.delete', key)
  // Deleting what is no longer there must not fail.
  await app.invoke('SecretStore.delete', key)
  expect(await app.invoke('SecretStore.get', key)).toBeNull()
  expect(await app.invoke('SecretStore.get', { ...key, field: 'other' })).toBe('geheim')

  const entries = await readdir(app.home, { recursive: true, withFileTypes: true })
  const files = entries.filter((entry) => entry.isFile()).map((file) => join(file.parentPath, file.name))
  // A file may be gone by now, since the skills are still being put in their places.
  const texts = await Promise.all(files.map((file) => readFile(file, 'utf8').catch(unlessMissing)))
  expect([app.log(), ...texts].filter((text) => text?.includes('geheim'))).toEqual([])
})

testOnLinux('a locked keyring is a failure, never an empty one', async () => {
  keyring = await startKeyring('refuses')
  app = await startApplication({ env: keyring.env })
  await app.invoke('SecretStore.set', { ...key, value: 'x' })
  await keyring.lock()
  // The second attempt follows within `REFUSAL_MS` and gets the remembered refusal. Both have to
  // throw, since null would mean that no secret was ever stored.
  for (const _attempt of ['asks the user', 'does not ask again at once'])
    await expect(app.invoke('SecretStore.get', key)).rejects.toThrow('unlock it and try again')
})

testOnLinux('a question for the password holds up neither the host nor its end', async () => {
  keyring = await startKeyring('is away')
  app = await startApplication({ env: keyring.env })
  await app.invoke('SecretStore.set', { ...key, value: 'x' })
  await keyring.lock()
  // The first request waits for the password and the other seven queue behind it. `allSettled`
  // takes their rejections from the start, before anything awaits them.
  const answers = Promise.allSettled(Array.from({ length: 8 }, () => app.invoke('SecretStore.get', key)))
  await app.invoke('FsService.listDir', { path: app.home })
  const { pid } = app.process
  const list = await readFile(`/proc/${pid}/task/${pid}/children`, 'utf8')
  // The host has other children, such as the one that looks after its commands.
  const children = list.split(' ').filter((child) => commandOf(child).includes('keyring-process'))
  app.process.kill()
  await once(app.process, 'exit')
  expect(new Set((await answers).map(({ status }) => status))).toEqual(new Set(['rejected']))
  // Eight requests share one process, because `askKeyring` passes on one at a time.
  expect(children).toHaveLength(1)
  // Losing its connection to the host is what makes that process kill itself.
  await expect.poll(() => children.filter(commandOf), SOON).toEqual([])
})

testOnLinux.each<[string, Record<string, string>]>([
  ['without a keyring', {}],
  ['where the way to it does not load', { NAPI_RS_NATIVE_LIBRARY_PATH: '/nowhere' }],
])('%s a secret lasts until the end, and the user is told once', async (_name, env) => {
  // Here a keyring runs, but the library that speaks with it does not load, which counts as no
  // storage at all.
  if (env.NAPI_RS_NATIVE_LIBRARY_PATH) keyring = await startKeyring()
  app = await startApplication({ env: { ...keyring?.env, ...env } })
  let told = 0
  app.on('SecretStore.keptInMemory', () => told++)
  expect(await app.invoke('SecretStore.get', key)).toBeNull()
  await app.invoke('SecretStore.set', { ...key, value: 'x' })
  expect(await app.invoke('SecretStore.set', { ...key, value: 'y' })).toBe(false)
  expect(await app.invoke('SecretStore.get', key)).toBe('y')
  await app.invoke('SecretStore.delete', key)
  expect(await app.invoke('SecretStore.get', key)).toBeNull()
  // Two values were kept in memory, but `tellUser` is gone after its first call.
  expect(told).toBe(1)
  expect(await app.invoke('SecretStore.isLasting')).toBe(false)
})

/** A process that has ended may stay listed for a while, without its command. */
function commandOf(pid: string): string {
  const command = `/proc/${pid}/cmdline`
  return existsSync(command) ? readFileSync(command, 'utf8') : ''
}
