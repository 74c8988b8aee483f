/*
 * Answers the page's requests for stored prompts. The list comes from the user's folder alone,
 * while a prompt is looked up there first and then among the bundled ones. `installBundledFiles`
 * is awaited before the channel serves, and failures come back as an empty list or an `error` text
 * instead of being thrown.
 */
import { existsSync } from 'node:fs'
import { basename, join } from 'node:path'
import { errorMessage } from '#shared/error-message.ts'
import type { Host } from '../host.ts'
import { readUtf8 } from '../read-bytes.ts'
import { bundledFolder, installBundledFiles, listMarkdownFiles, userFolder } from './markdown-library.ts'

export async function registerPromptsHandlers({ channel }: Host): Promise<void> {
  await installBundledFiles('prompts', '[Prompts]')

  channel.serve('PromptLibrary', {
    async listPrompts() {
      try {
        const files = await listMarkdownFiles(userFolder('prompts'))
        return files.map((file) => file.slice(0, -'.md'.length))
      } catch (error) {
        console.error('[Prompts] The prompts could not be listed:', error)
        return []
      }
    },

    async loadPrompt({ name }) {
      const wanted = name.trim()
      if (!wanted) return { error: 'Prompt name is required' }
      const path = resolvePromptPath(wanted)
      if (!path) return { error: `Prompt "${wanted}" not found` }
      try {
        return { content: await readUtf8(path) }
      } catch (error) {
        return { error: errorMessage(error) }
      }
    },
  })
}

/** Only the last part of a name counts, so that none reaches outside the folders. */
function resolvePromptPath(name: string): string | undefined {
  const last = basename(name)
  if (!last || last === '.' || last === '..') return undefined
  // `notes` and `notes.md` both lead to `notes.md`; an ending such as `.MD` is kept as it was
  // given.
  const file = /\.md$/i.test(last) ? last : `${last}.md`
  // The order decides: a user's file hides a bundled one of the same name.
  return [userFolder('prompts'), bundledFolder('prompts')]
    .map((folder) => join(folder, file))
    .find(existsSync)
}
