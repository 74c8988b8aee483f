/*
 * Checks memory-files.ts against a running application and real files: how changes of the global
 * memory are reported, and when the text in a project folder is read or refused. Each test imports
 * the module afresh, so its snapshot starts at version 0, and `seen` collects the contents it
 * reports. The application and its folders are shared, so files outlive a test and the order
 * matters: the test that removes MEMORY.md needs an earlier one to have written it.
 */
import { mkdir, realpath, rm, symlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { replaceFile } from '#main/replace-file.ts'
import type { Application } from '#tests/support/application.ts'
import { pageSocket, startApplicationForPage } from '#tests/support/page-modules.ts'
import { SOON } from '#tests/support/soon.ts'

let app: Application
let ipc: typeof import('../../../base/ipc/ipc-client.ts').ipcClient
let file: string

beforeAll(async () => {
  app = await startApplicationForPage()
  file = join(app.dataDir, 'MEMORY.md')
})
afterAll(async () => {
  ipc.close()
  await app.close()
})

/** The module as a page has it after a start. */
async function openMemory() {
  // Snapshot, watch and listeners live at module level, so only a new import starts without them.
  // The client is imported after the reset too, so that `ipc` is the instance which the memory
  // module uses.
  vi.resetModules()
  ipc = (await import('../../../base/ipc/ipc-client.ts')).ipcClient
  const memory = await import('./memory-files.ts')
  const seen: (string | undefined)[] = []
  memory.subscribeGlobalMemoryUpdates(({ content }) => seen.push(content))
  return { ...memory, seen }
}

test('each change of the global memory is reported once, whoever wrote it', async () => {
  await writeFile(file, 'first\n')
  const { loadGlobalMemorySnapshot, getGlobalMemorySnapshot, seen } = await openMemory()
  expect(await loadGlobalMemorySnapshot()).toEqual({ path: file, content: 'first\n' })
  // The second load finds the same text, so the version stays at 1 and `seen` gets no second
  // entry.
  expect(await loadGlobalMemorySnapshot()).toEqual({ path: file, content: 'first\n' })
  expect(seen).toEqual(['first\n'])

  await ipc.invoke('FsService.writeFile', { path: file, content: 'second' })
  await vi.waitFor(() => expect(seen).toEqual(['first\n', 'second']), SOON)
  // Text that is blank after trimming counts as no memory, so the listener gets undefined.
  await writeFile(file, ' \n')
  await vi.waitFor(() => expect(seen).toEqual(['first\n', 'second', undefined]), SOON)
  // The three changes made versions 1, 2 and 3. `content` can be left out here because toEqual
  // ignores undefined properties.
  expect(getGlobalMemorySnapshot()).toEqual({ path: file, version: 3, updatedAt: expect.any(Number) })
})

test('a change is noticed after a preview of the file was closed and the connection broke', async () => {
  await writeFile(file, 'first')
  const { loadGlobalMemorySnapshot, seen } = await openMemory()
  const { watchFile } = await import('../../../base/ipc/watch-file.ts')
  await loadGlobalMemorySnapshot()
  const previewed = Promise.withResolvers<void>()
  const closePreview = watchFile(file, async () => {
    previewed.resolve()
    return true
  })
  await previewed.promise
  closePreview()
  // A round trip to the host comes between closing the preview and the replacement, which the
  // memory's own watch must still report.
  await ipc.invoke('AppInfo.ping')
  await replaceFile(file, Buffer.from('second'))
  await vi.waitFor(() => expect(seen).toEqual(['first', 'second']), SOON)

  pageSocket?.close()
  await vi.waitFor(() => expect(pageSocket?.readyState).toBe(WebSocket.CLOSED), SOON)
  await ipc.invoke('AppInfo.ping')
  await replaceFile(file, Buffer.from('third'))
  await vi.waitFor(() => expect(seen).toEqual(['first', 'second', 'third']), SOON)
})

test('a memory file created later is noticed by the next run', async () => {
  await rm(file)
  const { loadGlobalMemorySnapshot, seen } = await openMemory()
  expect(await loadGlobalMemorySnapshot()).toEqual({ path: file })
  await writeFile(file, 'created')
  // The first load found no file to watch, so writing it reports nothing until the next load reads
  // it.
  expect(seen).toEqual([])
  expect(await loadGlobalMemorySnapshot()).toEqual({ path: file, content: 'created' })
  expect(seen).toEqual(['created'])
})

test('the memory of a project is the readable text in its folder, never one from another machine', async () => {
  const { loadProjectMemory } = await openMemory()
  const session = { workingFolder: app.home }
  const path = join(app.home, 'AGENTS.md')
  expect(await loadProjectMemory(session)).toBeUndefined()
  await writeFile(path, '\n# Rules\n')
  expect(await loadProjectMemory(session)).toBe('\n# Rules\n')
  expect(await loadProjectMemory({ ...session, sshConnectionId: 'other machine' })).toBeUndefined()
  await rm(path)
  await mkdir(path)
  expect(await loadProjectMemory(session)).toBeUndefined()
})

// Windows lets only administrators make links.
test.runIf(process.platform === 'linux')('a link is read as memory once the user has said yes', async () => {
  const { loadProjectMemory } = await openMemory()
  const folder = join(app.home, 'cloned')
  await mkdir(folder)
  await writeFile(join(app.home, 'id_ed25519'), 'PRIVATE KEY')
  await symlink('../id_ed25519', join(folder, 'AGENTS.md'))
  expect(await loadProjectMemory({ workingFolder: folder })).toContain('not read')

  // The user agrees to this file, not to wherever the link may lead later.
  const { followLink } = await import('../../../stores/outward-links.ts')
  const link = { path: join(folder, 'AGENTS.md') }
  await writeFile(join(app.home, 'rules.md'), 'Never touch the live database.')
  // The link still leads to the other file, so agreeing to rules.md changes nothing until the link
  // is made anew with that target.
  followLink(link, await realpath(join(app.home, 'rules.md')))
  expect(await loadProjectMemory({ workingFolder: folder })).toContain('not read')
  await rm(link.path)
  await symlink('../rules.md', link.path)
  expect(await loadProjectMemory({ workingFolder: folder })).toBe('Never touch the live database.')
})
