/** Writing whole files of the session. What fails before the write leaves the file as it was. */
import type { Failed } from '#shared/answers.ts'
import type { FileOperations } from '#shared/services/file-operations.ts'
import { failure, toError } from '../../base/ipc/or-failed.ts'
import { sessionFiles } from '../../base/ipc/session-files.ts'
import { hashText } from '../../base/ipc/text-change.ts'
import { countWritten } from './chat-allowance.ts'
import { checkNewText, checkText } from './check-text.ts'
import { rewriteText } from './exact-edits.ts'
import { checkRealPath, needsWriteApproval } from './file-reach.ts'
import { getKnownHash, setKnownHash } from './known-texts.ts'
import { recallHash } from './recall-text.ts'
import { describeReplaced } from './replaced-text.ts'
import { PATH_DESCRIPTION, resolveToolPath } from './tool-paths.ts'
import type { ToolContext, ToolHandler } from './tool-types.ts'
import { WRITE_DESCRIPTION } from './write-descriptions.ts'

export const writeHandler: ToolHandler = {
  forStrangers: 'unasked',
  group: 'fileSystem',
  changedFile: (input) => input.file_path,
  definition: {
    name: 'Write',
    description: WRITE_DESCRIPTION,
    inputSchema: {
      type: 'object',
      properties: {
        file_path: { type: 'string', description: PATH_DESCRIPTION },
        content: { type: 'string', description: 'The content to write to the file' },
      },
      required: ['file_path', 'content'],
    },
  },

  async execute({ file_path: filePath, content }, context) {
    if (typeof filePath !== 'string' || !filePath.trim()) {
      throw new Error('Write requires a non-empty "file_path" string')
    }
    if (typeof content !== 'string') throw new Error('Write requires a "content" string')
    const path = resolveToolPath(filePath, context)
    const realPath = await checkRealPath(path, context, 'write')
    const old = await readOld({ path, realPath }, context)
    // A file that exists is judged by its content: many programs export tables as texts that are named ".xls".
    if (old) checkText(path, old)
    else checkNewText(path)
    const known = getKnownHash(context, path) ?? (await recallHash(context, path))
    if (old !== undefined && old !== '' && known === undefined)
      throw failure(
        'notRead',
        `${path} exists already, and you have not read it. Read it first; then Edit it, or write it anew.`,
      )
    const replaces = known || undefined
    const text = rewriteText(old ?? '', content)
    const answer = await write({ path, realPath, content: text, replaces }, context)
    if (answer.error !== undefined)
      throw toError({ ...answer, error: `Write failed: ${advise(answer).error}` })
    if (old !== undefined) context.keepReplaced?.(old === null ? {} : describeReplaced(old, content))
    setKnownHash(context, path, await hashText(text))
    return JSON.stringify({ success: true, path })
  },

  requiresApproval: needsWriteApproval,
}

export const advise = (failed: Failed): Failed =>
  failed.code === 'CHANGED'
    ? { ...failed, error: `${failed.error} Read it again and keep what is new.` }
    : failed

/** A longer text is not compared with the new one, which would hold up the page. */
const LONGEST_COMPARED = 1024 * 1024

/** The file's present text. Undefined when there is no such file, null when it is no text or too long to compare. */
async function readOld(file: CheckedFile, context: ToolContext): Promise<string | null | undefined> {
  const request = { ...file, most: LONGEST_COMPARED, anyEncoding: true }
  const old = await sessionFiles(context)('readText', request, context.signal)
  if (old.error === undefined) return old.content.includes('\0') ? null : old.content
  return old.code === 'EFBIG' ? null : undefined
}

/** A file whose path was checked, with the place to which its links led at that time. */
export type CheckedFile = Pick<WriteRequest, 'path' | 'realPath'>

export type WriteRequest = Parameters<FileOperations['writeFile']>[0]

export function write(request: WriteRequest, context: ToolContext) {
  context.signal.throwIfAborted()
  if (context.bot) countWritten(context.bot, request.content.length)
  // Stop does not cancel the write: only its answer tells whether the file was written.
  return sessionFiles(context)('writeFile', { ...request, anyEncoding: true })
}
