/*
 * Checks two rules about unsaved text: the first test runs against real files of a started
 * application, the second calls the state function alone.
 */
import { readFile as readDisk, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Application } from '#tests/support/application.ts'
import { startApplicationForPage } from '#tests/support/page-modules.ts'

let app: Application
beforeAll(async () => {
  app = await startApplicationForPage()
})
afterAll(() => app.close())

test('what somebody else has written is not replaced unasked while it is being read', async () => {
  // Imported inside the test, so that they load only after `beforeAll` has finished.
  const { countView, findFile, happen } = await import('./open-files.ts')
  const { readFile } = await import('./read-file.ts')
  const { saveFile } = await import('./save-file.ts')
  const name = { filePath: join(app.home, 'notes.txt') }
  await writeFile(name.filePath, 'old')
  countView(name, false, 1)
  await readFile(name)
  happen(name, { type: 'edited', text: 'mine' })

  await writeFile(name.filePath, 'theirs')
  // Not awaited: `saveFile` looks at `isChangedOutside` while it is still false, so it asks
  // nothing. Its write waits its turn behind this reading, then finds the mark set and gives up
  // with `CHANGED`.
  const reading = readFile(name)
  expect(await saveFile(name)).toBe(false)
  await reading
  expect(await readDisk(name.filePath, 'utf8')).toBe('theirs')
  expect(findFile(name)).toMatchObject({ text: 'mine', isModified: true, isChangedOutside: true })
})

test('of a text that is as the file again nothing is left to save', async () => {
  const { nextFileState, UNREAD } = await import('./file-state.ts')
  // 'odd' is as long as 'old', so a comparison of lengths alone would fail here.
  const read = { ...UNREAD, text: 'old', saved: 'old' }
  const changed = nextFileState(read, { type: 'edited', text: 'odd' })
  expect([changed, nextFileState(changed, { type: 'edited', text: 'old' })]).toMatchObject([
    { isModified: true },
    { isModified: false, text: 'old' },
  ])
})
