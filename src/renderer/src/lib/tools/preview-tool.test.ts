/*
 * Checks that OpenPreview hands the UI store the right path, view mode and connection when the
 * session works on a server. The tool is run through a fresh registry, and the store is read
 * afterwards.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { ChannelClient } from '#shared/channel/client.ts'
import type { Application } from '#tests/support/application.ts'
import { startApplicationForPage } from '#tests/support/page-modules.ts'

let app: Application
let registry: import('../agent/tool-registry.ts').ToolRegistry
let useUIStore: typeof import('../../stores/ui-store.ts').useUIStore
beforeAll(async () => {
  app = await startApplicationForPage()
  ;({ useUIStore } = await import('../../stores/ui-store.ts'))
  registry = (await import('../agent/tool-registry.ts')).createToolRegistry()
  const { registerPreviewTools } = await import('./preview-tool.ts')
  registerPreviewTools(registry)
})
afterAll(() => app.close())

// Drive and network paths drop the connection, since they lie on this machine. The unknown mode
// "sideways" is ignored, so the file type decides and a .txt opens as code.
test.each([
  ['/srv/app/index.html', undefined, { viewMode: 'preview', sshConnectionId: 'remote' }],
  ['C:\\Users\\u\\a.csv', 'code', { viewMode: 'code', sshConnectionId: undefined }],
  ['\\\\server\\share\\notes.txt', 'sideways', { viewMode: 'code', sshConnectionId: undefined }],
])('on a remote session %s opens where it lies', async (file_path, view_mode, state) => {
  // The client is empty because a failed read is swallowed by the tool, which opens the panel
  // regardless.
  const context = {
    sshConnectionId: 'remote',
    signal: new AbortController().signal,
    ipc: {} as ChannelClient,
  }
  const { content } = await registry.execute('OpenPreview', { file_path, view_mode }, context)
  expect(content).toBe(JSON.stringify({ success: true, message: `Opened ${file_path} in preview panel` }))
  expect(useUIStore.getState().previewPanelState).toMatchObject({ filePath: file_path, ...state })
})
