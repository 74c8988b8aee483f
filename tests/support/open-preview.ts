import { join } from 'node:path'
import type { AgentWindow } from './agent-window.ts'

/**
 * Opens a file beside the conversation as the agent does it, whatever the user is at. The run has ended then: what it
 * still asks the model would come out of the next script.
 */
export async function openPreview(
  work: Pick<AgentWindow, 'page' | 'model' | 'folder' | 'send'>,
  name: string,
  viewMode?: 'code',
): Promise<void> {
  const { page, model, folder, send } = work
  const answer = `${name} is open`
  model.setScript([
    [{ tool: 'OpenPreview', input: { file_path: join(folder, name), view_mode: viewMode } }],
    [{ text: answer }],
  ])
  await send(`Open ${name}`)
  await page.locator('.preview-title', { hasText: name }).waitFor()
  await page.getByText(answer, { exact: true }).waitFor()
}
