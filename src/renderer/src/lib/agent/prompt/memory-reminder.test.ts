/*
 * Checks, with a running application and a real MEMORY.md, which conversations get the record of a
 * changed global memory. The single test takes one file through versions 1 to 4, so each step
 * builds on those before it.
 */
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { Application } from '#tests/support/application.ts'
import { startApplicationForPage } from '#tests/support/page-modules.ts'
import { SOON } from '#tests/support/soon.ts'

let app: Application
beforeAll(async () => {
  app = await startApplicationForPage({ files: { 'MEMORY.md': 'first' } })
})
afterAll(() => app.close())

test('a conversation holds one record of the latest change that was seen while it was on screen', async () => {
  const { useChatStore } = await import('../../../stores/chat-store.ts')
  const { getGlobalMemorySnapshot } = await import('./memory-files.ts')
  const { buildGlobalMemoryReminder, watchGlobalMemory } = await import('./memory-reminder.ts')
  const chat = useChatStore.getState()
  const one = chat.createSession('tavrin')
  const recordsOf = (id: string) => chat.getSessionMessages(id).map(({ role, content }) => [role, content])
  const current = () => [['system', buildGlobalMemoryReminder(getGlobalMemorySnapshot())]]
  const path = join(app.dataDir, 'MEMORY.md')
  const change = async (text: string, version: number) => {
    await writeFile(path, text)
    await vi.waitFor(() => expect(getGlobalMemorySnapshot().version).toBe(version), SOON)
  }

  const stop = watchGlobalMemory()
  // This load makes version 1, which becomes the baseline. A change reported before the baseline
  // is set would leave no record, so the test waits here before it writes.
  await vi.waitFor(() => expect(getGlobalMemorySnapshot().content).toBe('first'), SOON)
  expect(recordsOf(one)).toEqual([])

  await change('second', 2)
  await vi.waitFor(() => expect(recordsOf(one)).toEqual(current()), SOON)
  const other = chat.createSession('tavrin')
  expect(recordsOf(other)).toEqual([])

  chat.setActiveSession(one)
  await change(' ', 3)
  // The record made for version 2 is rewritten in place; a second one would make the list longer
  // than `current()`.
  await vi.waitFor(() => expect(recordsOf(one)).toEqual(current()), SOON)
  expect(recordsOf(one)[0]?.[1]).toMatch(
    /^<system-reminder>\n\[global-memory-update\]\nGlobal memory unavailable or empty \(.+\)\.\nPath: `.+MEMORY\.md`\n<\/system-reminder>$/,
  )

  // Only the recording stops: the file is still watched, so version 4 arrives while both
  // conversations stay as they were.
  stop()
  const before = recordsOf(one)
  await change('fourth', 4)
  expect([recordsOf(one), recordsOf(other)]).toEqual([before, []])
})
