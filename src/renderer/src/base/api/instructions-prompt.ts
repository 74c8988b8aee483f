import { ipcClient } from '../ipc/ipc-client.ts'

const loaded = new Map<string, string>()

/** A prompt of the library by its name; one that was not found is looked for again the next time. */
export async function loadPrompt(name: string): Promise<string | undefined> {
  const key = name.trim()
  if (!key) return undefined
  const known = loaded.get(key)
  if (known !== undefined) return known
  try {
    const answer = await ipcClient.invoke('PromptLibrary.loadPrompt', { name: key })
    if (answer.error !== undefined) return undefined
    loaded.set(key, answer.content)
    return answer.content
  } catch (error) {
    console.error(`[Prompts] ${key} could not be loaded:`, error)
    return undefined
  }
}
