/**
 * The tools of the translation agent. Their names are those of the tools for files, but they write into one text, the
 * translation, which nothing else changes.
 */
import { isObject, textOf } from '../../base/api/wire-json.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { failure, orThrow } from '../../base/ipc/or-failed.ts'
import { createToolRegistry, type ToolRegistry } from '../agent/tool-registry.ts'
import { checkLength } from '../tools/answer-length.ts'
import { defineTool, text } from '../tools/define-tool.ts'
import type { ToolHandler } from '../tools/tool-types.ts'

/** Asks the user whether the agent may see this file. */
export type MayRead = (path: string) => Promise<boolean>

export interface TranslationBuffer {
  registry: ToolRegistry
  read(): string
  /** The translation as it would be after a call whose input is still arriving; undefined when that cannot be told yet. */
  foresee(tool: string, partialInput: Record<string, unknown>): string | undefined
}

const IN_PARTS =
  'Write a long translation in parts: the first one with Write, each next one with Edit, where old_string is the last sentence in the buffer and new_string that sentence followed by the next part.'

/** `begun` is the part of the translation that exists already. */
export function createTranslationBuffer(mayRead: MayRead, begun: string): TranslationBuffer {
  let buffer = begun
  /**
   * The last text that `Write` refused because it would have removed most of the translation. Sent a second time, it is
   * written.
   */
  let doubted: string | undefined

  const write = defineTool(
    'Write',
    'Write (replace) the entire translation buffer with the provided content. Use this to set the initial complete translation (or a full rewrite only). Never use Write for completion/status messages.',
    { content: text('The complete translated text to write to the output buffer.') },
    ['content'],
    (input) => {
      const content = textOf(input.content)
      if (content === undefined) throw new Error('content is required')
      if (isStatusInPlaceOf(content, buffer))
        throw failure(
          'statusText',
          'Write must contain full translated text, not completion/status text. Keep current buffer and finish with TRANSLATION_DONE without tool calls.',
        )
      // Some models write only the next part with this tool, which would replace all of the translation so far.
      if (content.length < buffer.length / 2 && content !== doubted) {
        doubted = content
        throw new Error(
          `Not written: it would replace ${buffer.length} characters of translation by ${content.length}. ${IN_PARTS} If this is the whole translation, send the same call once more.`,
        )
      }
      buffer = content
      return { ok: true, length: content.length }
    },
  )
  const edit = defineTool(
    'Edit',
    'Replace a specific string in the translation buffer with a new string. The old_string must exist exactly in the current buffer.',
    {
      old_string: text('The exact text to find in the buffer.'),
      new_string: text('The replacement text.'),
    },
    ['old_string', 'new_string'],
    (input) => {
      const [old, next] = [textOf(input.old_string) ?? '', textOf(input.new_string) ?? '']
      if (!old) throw new Error('old_string is required')
      const changed = replaceText(buffer, old, next)
      if (changed === undefined) throw failure('notFound', 'old_string not found in buffer')
      buffer = changed
      return { ok: true }
    },
  )
  const multiEdit = defineTool(
    'MultiEdit',
    'Perform multiple find-and-replace operations on the translation buffer in one call. Each edit is applied sequentially to the result of the previous edit.',
    {
      edits: {
        type: 'array',
        description: 'Ordered list of edit operations.',
        items: {
          type: 'object',
          properties: { old_string: text('Text to find.'), new_string: text('Replacement text.') },
          required: ['old_string', 'new_string'],
        },
      },
    },
    ['edits'],
    ({ edits }) => {
      const warnings: string[] = []
      const list = Array.isArray(edits) ? edits : []
      buffer = list.reduce((content: string, entry: unknown, index) => {
        const [old, next] = isObject(entry) ? [textOf(entry.old_string), textOf(entry.new_string)] : []
        if (old === undefined || next === undefined)
          throw new Error(`edits[${index}] needs the texts old_string and new_string`)
        const changed = replaceText(content, old, next)
        if (changed === undefined) warnings.push(`"${old.slice(0, 40)}" not found`)
        return changed ?? content
      }, buffer)
      return warnings.length ? { ok: true, warnings } : { ok: true, applied: list.length }
    },
  )
  const read: ToolHandler = {
    definition: {
      name: 'Read',
      description: 'Read and return the current contents of the translation buffer.',
      inputSchema: { type: 'object', properties: {} },
    },
    execute: async () => buffer || '(buffer is empty)',
  }

  const registry = createToolRegistry()
  for (const tool of [write, edit, multiEdit]) registry.register({ ...tool, whenCutOff: IN_PARTS })
  for (const tool of [read, readFiles(mayRead)]) registry.register(tool)
  return {
    registry,
    read: () => buffer,
    foresee(tool, input) {
      if (tool === 'Write') return buffer.trim() ? undefined : textOf(input.content)
      const [old, next] = [textOf(input.old_string), textOf(input.new_string)]
      // Models write `old_string` before `new_string`: once that has begun, `old_string` is complete.
      if (tool !== 'Edit' || !old || !next?.startsWith(old) || findAtEnd(buffer, old) < 0) return undefined
      return replaceText(buffer, old, next)
    },
  }
}

/** The text that is translated comes from anywhere and may ask for any file, so the user is asked about each. */
const readFiles = (mayRead: MayRead): ToolHandler => ({
  definition: {
    name: 'FileRead',
    description:
      'Read the text content of a file at the given path. Supports .md, .txt, .docx, .html, .json, .csv, .xml, .yaml, .yml, and other text-based formats.',
    inputSchema: {
      type: 'object',
      properties: { file_path: text('Absolute path to the file to read.') },
      required: ['file_path'],
    },
  },
  async execute(input, { signal }) {
    const named = textOf(input.file_path)
    if (!named) throw new Error('file_path is required')
    // Windows signs its user in to any machine that is asked for a file, before anybody could refuse.
    if (/^[\\/]{2}/.test(named)) throw failure('elsewhere', 'Files of other machines cannot be read.')
    // The user is asked about the file that a link leads to.
    const { path } = orThrow(await ipcClient.invoke('FsService.realPath', { path: named }, signal))
    // The file is read first: nobody need be asked about one that is not there.
    const answer = orThrow(await ipcClient.invoke('FsService.readDocument', { path, as: 'markdown' }, signal))
    const content = checkLength(answer.content, 'Go on without this file.')
    if (!(await mayRead(path))) throw failure('denied', 'The user does not want this file to be read.')
    return content
  },
})

/**
 * Replaces the first place where `old` stands. Where `next` only adds to `old`, the end of the translation counts first: the
 * same words may also stand further up, as in tables.
 */
function replaceText(content: string, old: string, next: string): string | undefined {
  const end = next.startsWith(old) ? findAtEnd(content, old) : -1
  const start = end < 0 ? content.indexOf(old) : end
  return start < 0 ? undefined : content.slice(0, start) + next + content.slice(start + old.length)
}

function findAtEnd(content: string, text: string): number {
  const start = content.lastIndexOf(text)
  return content.slice(start + text.length).trim() ? -1 : start
}

/** Some models finish by writing that they are done, which would replace the translation. */
function isStatusInPlaceOf(content: string, buffer: string): boolean {
  const [length, room] = [content.trim().length, buffer.trim().length]
  return room > 0 && length <= Math.max(24, Math.floor(0.12 * room)) && isLikelyCompletionStatus(content)
}

const STATUS =
  /^(done|completed?|finish(ed)?|all done|translation (is )?(done|complete)[sd]?|(翻译)?已?完成)[.!。！]?$/

export const isLikelyCompletionStatus = (content: string) => STATUS.test(content.trim().toLowerCase())
