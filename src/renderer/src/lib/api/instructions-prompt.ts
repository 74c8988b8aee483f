import { ipcClient } from '../ipc/ipc-client.ts'

const loaded = new Map<string, string>()

/** A prompt of the library by its name; one that was not found is looked for again the next time. */
export async function loadPrompt(name: string): Promise<string | undefined> {
  const key = name.trim()
  if (!key) return undefined
  const known = loaded.get(key)
  if (known !== undefined) return known
  try {
    const { content } = {
      content: undefined,
      ...(await ipcClient.invoke('PromptLibrary.loadPrompt', { name: key })),
    }
    if (content !== undefined) loaded.set(key, content)
    return content
  } catch (error) {
    console.error(`[Prompts] ${key} could not be loaded:`, error)
    return undefined
  }
}
