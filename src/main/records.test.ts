/*
 * Takes records through `openRecords` with an array in memory as the file and a keyring started
 * for it. Each step builds on what the earlier ones left in both.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { startKeyring } from '#tests/support/keyring.ts'
import type { JsonFile } from './json-file.ts'
import { openRecords } from './records.ts'

interface Machine {
  id: string
  host: string
  password?: string
}

test('a password of which the file says nothing is kept, changed and forgotten with its record', async () => {
  const keyring = await startKeyring()
  onTestFinished(keyring.close)
  for (const [name, value] of Object.entries(keyring.env)) vi.stubEnv(name, value)
  let stored: unknown[] = [{ id: 'old', host: 'old.example', password: 'geheim-old' }]
  const file: JsonFile<unknown[]> = {
    read: async () => stored,
    async change(edit) {
      stored = edit(stored)
    },
  }
  const machines = openRecords<Machine>({
    file,
    owner: 'test',
    secretsOf: ({ password }) => ({ password }),
    // An empty password drops the field, so the file keeps no trace of a secret that is stored
    // elsewhere.
    withSecrets: ({ password: _, ...machine }, { password }) => ({
      ...machine,
      ...(password && { password }),
    }),
  })

  await machines.add({ id: 'a', host: 'a.example', password: 'geheim-a' })
  await machines.update('a', { host: 'b.example' })
  expect(await machines.find('a')).toEqual({ id: 'a', host: 'b.example', password: 'geheim-a' })
  // This read also moves `geheim-old` from the file into the keyring, on which the next two checks
  // rest.
  expect(await machines.readWithSecrets()).toHaveLength(2)
  const old = { id: 'old', host: 'old.example' }
  expect(stored).toEqual([old, { id: 'a', host: 'b.example' }])
  expect(await machines.find('old')).toEqual({ ...old, password: 'geheim-old' })

  // `null` deletes the stored password, while a patch without the field leaves it alone.
  await machines.update('old', { password: null })
  expect(await machines.find('old')).toEqual(old)
  await machines.remove('a')
  // The same id is used again: a password that `remove` had left behind would show up here.
  await machines.add({ id: 'a', host: 'a.example' })
  expect(await machines.find('a')).toEqual({ id: 'a', host: 'a.example' })
})
