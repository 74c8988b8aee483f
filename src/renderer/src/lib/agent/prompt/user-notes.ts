import { useSettingsStore } from '../../../stores/settings-store.ts'
import { loadGlobalMemorySnapshot, loadProjectMemory } from './memory-files.ts'
import { describeGlobalMemory, describeProjectMemory } from './prompt-sections/memory.ts'
import { describeUserRules } from './prompt-sections/user-rules.ts'

/** The user's notes for all his agents, told to one that works on this machine without a conversation. */
export async function describeUserNotes(workingFolder: string | undefined): Promise<string[]> {
  const [agentsMemory, { content, path }] = await Promise.all([
    loadProjectMemory({ workingFolder }),
    loadGlobalMemorySnapshot(),
  ])
  return [
    describeProjectMemory({ agentsMemory }),
    describeGlobalMemory({ globalMemory: content, globalMemoryPath: path }),
    describeUserRules({ userSystemPrompt: useSettingsStore.getState().systemPrompt }),
  ].filter((section) => section !== undefined)
}
