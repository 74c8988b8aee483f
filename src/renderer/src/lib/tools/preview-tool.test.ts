import { expect, test } from 'vitest'
import type { ChannelClient } from '#shared/channel/client.ts'
import { useUIStore } from '../../stores/ui-store.ts'
import { createToolRegistry } from '../agent/tool-registry.ts'
import { registerPreviewTools } from './preview-tool.ts'

const registry = createToolRegistry()
registerPreviewTools(registry)

test.each([
  ['/srv/app/index.html', undefined, { viewMode: 'preview', sshConnectionId: 'remote' }],
  ['C:\\Users\\u\\a.csv', 'code', { viewMode: 'code', sshConnectionId: undefined }],
  ['\\\\server\\share\\notes.txt', 'sideways', { viewMode: 'code', sshConnectionId: undefined }],
])('on a remote session %s opens where it lies', async (file_path, view_mode, state) => {
  const context = {
    sshConnectionId: 'remote',
    signal: new AbortController().signal,
    ipc: {} as ChannelClient,
  }
  const { content } = await registry.execute('OpenPreview', { file_path, view_mode }, context)
  expect(content).toBe(JSON.stringify({ success: true, message: `Opened ${file_path} in preview panel` }))
  expect(useUIStore.getState().previewPanelState).toMatchObject({ filePath: file_path, ...state })
})
