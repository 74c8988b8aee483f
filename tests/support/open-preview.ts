import { join } from 'node:path'
import type { AgentWindow } from './agent-window.ts'

/**
 * Has the agent open a file beside the conversation, and waits for the end of its run: a further request would take its
 * answer out of the next script.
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
