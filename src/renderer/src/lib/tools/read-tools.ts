/** Reading a file or a folder of the session. */
import { unpackFolder } from '#shared/packed-folder.ts'
import { readPathPatterns } from '#shared/path-pattern.ts'
import type { DocumentForm } from '#shared/services/file-operations.ts'
import type { ToolResultContent } from '../../base/api/messages.ts'
import { fitPicture } from '../../base/fit-picture.ts'
import { orThrow, toError } from '../../base/ipc/or-failed.ts'
import { sessionFiles } from '../../base/ipc/session-files.ts'
import { hashText } from '../../base/ipc/text-change.ts'
import { checkLength, LONGEST_ANSWER } from './answer-length.ts'
import { checkText } from './check-text.ts'
import { readNumber } from './define-tool.ts'
import { checkRealPath, needsReadApproval } from './file-reach.ts'
import { getKnownHash, IN_PART, setKnownHash } from './known-texts.ts'
import { isPicture, shownTypeOf } from './pictures.ts'
import { PATH_DESCRIPTION, resolveToolPath } from './tool-paths.ts'
import type { ToolContext, ToolHandler } from './tool-types.ts'
import type { CheckedFile } from './write-tool.ts'

/** In base64. Model servers refuse a conversation with a larger picture. */
const LARGEST_PICTURE = 5 * 1024 * 1024

/** Documents whose text the host can read. */
const READ_DOCUMENT = /\.(docx|xlsx)$/i
/** Documents that only a bot's chat gets as text. Elsewhere, agents have a skill for them, which runs programs. */
const READ_FOR_CHAT = /\.pdf$/i

export const readHandler: ToolHandler = {
  isReadOnly: true,
  forStrangers: 'unasked',
  group: 'fileSystem',
  definition: {
    name: 'Read',
    description: 'Read a text, a Word or Excel file (.docx, .xlsx) or a picture',
    inputSchema: {
      type: 'object',
      properties: {
        file_path: { type: 'string', description: PATH_DESCRIPTION },
        offset: {
          type: 'number',
          description: 'Start line (1-indexed). With it, or with limit, each line has its number in front.',
        },
        limit: { type: 'number', description: 'Number of lines to read' },
      },
      required: ['file_path'],
    },
  },

  async execute(input, context) {
    const path = resolveToolPath(input.file_path, context)
    const realPath = await checkRealPath(path, context, 'read')
    if (isPicture(path)) return readPicture({ path, realPath }, context)

    const [offset, limit] = [readNumber(input.offset), readNumber(input.limit)]
    const isForChat = context.bot !== undefined && READ_FOR_CHAT.test(path)
    if (isForChat || READ_DOCUMENT.test(path))
      return readDocument({ path, realPath }, { offset, limit }, context)
    const request = { path, realPath, offset, limit, most: LONGEST_ANSWER, anyEncoding: true }
    const answer = await sessionFiles(context)('readText', request, context.signal)
    // An agent that has tried to read a file knows that it is there, and may go on to write it anew.
    const isThere = answer.error === undefined || answer.code === 'EFBIG'
    if (isThere && getKnownHash(context, path) === undefined) setKnownHash(context, path, IN_PART)
    if (answer.error !== undefined) {
      if (answer.code === 'EFBIG') await checkFirstLine({ path, realPath }, context)
      const advice = ` ${READ_LESS}, or find the place with Grep.`
      throw toError({ ...answer, error: answer.error + (answer.code === 'EFBIG' ? advice : '') })
    }
    const { content } = answer
    checkText(path, content)
    // An empty answer would look like an empty file.
    if (!content && offset !== undefined)
      throw new Error(await describeEnd({ path, realPath }, offset, context))
    if (offset === undefined && limit === undefined) setKnownHash(context, path, await hashText(content))
    return content
  },

  requiresApproval: (input, context) => needsReadApproval(resolveToolPath(input.file_path, context), context),
  describeForChat: () => 'Read a text, a Word, Excel or PDF file (.docx, .xlsx, .pdf) or a picture',
}

/** Fails if a file that is too long is no text, since fewer lines of it would be as useless as all. */
async function checkFirstLine(file: CheckedFile, context: ToolContext): Promise<void> {
  const request = { ...file, limit: 1, most: LONGEST_ANSWER }
  const answer = await sessionFiles(context)('readText', request, context.signal)
  if (answer.error === undefined) checkText(file.path, answer.content)
}

async function describeEnd(file: CheckedFile, offset: number, context: ToolContext): Promise<string> {
  const answer = await sessionFiles(context)('readText', { ...file, anyEncoding: true }, context.signal)
  return answer.error === undefined
    ? tellEnd(file.path, answer.content.replace(/\n$/, '').split('\n').length, offset)
    : `${file.path} ends before line ${offset}.`
}

const tellEnd = (path: string, count: number, offset: number) =>
  `${path} has ${count} lines, so there is none from line ${offset} on.`

const READ_LESS = 'Read fewer lines with offset and limit'

/** Gives the text of a document. The people of a bot's chat may not run programs, and have no other way to a price list. */
async function readDocument(
  file: CheckedFile,
  { offset, limit }: { offset: number | undefined; limit: number | undefined },
  context: ToolContext,
): Promise<string> {
  const as: DocumentForm = READ_FOR_CHAT.test(file.path) ? 'pages' : 'markdown'
  const request = { ...file, as }
  const { content } = orThrow(await sessionFiles(context)('readDocument', request, context.signal))
  if (offset === undefined && limit === undefined) return checkLength(content, `${READ_LESS}.`)
  const first = Math.max(offset ?? 1, 1)
  const all = content.split('\n')
  const lines = all.slice(first - 1, limit ? first - 1 + limit : undefined)
  if (!lines.length) throw new Error(tellEnd(file.path, all.length, first))
  return checkLength(lines.map((line, index) => `${first + index}\t${line}`).join('\n'), `${READ_LESS}.`)
}

async function readPicture(file: CheckedFile, context: ToolContext): Promise<ToolResultContent> {
  const { path } = file
  const mediaType = shownTypeOf(path)
  if (!mediaType) throw new Error(`${path} is a picture of a type that models cannot see. Convert it to PNG.`)
  const { data: base64 } = orThrow(await sessionFiles(context)('readFileBinary', file, context.signal))
  // The picture is made smaller for the model only. The file stays as it is.
  const picture = await fitPicture({ base64, mediaType }, context.signal)
  if (picture.base64.length > LARGEST_PICTURE) {
    throw new Error(`${path} is too large a picture for models to see. Make it smaller than 3.5 MB.`)
  }
  return [{ type: 'image', source: { type: 'base64', mediaType: picture.mediaType, data: picture.base64 } }]
}

export const lsHandler: ToolHandler = {
  isReadOnly: true,
  forStrangers: 'unasked',
  group: 'fileSystem',
  definition: {
    name: 'LS',
    description: 'List files and directories in a given path',
    inputSchema: {
      type: 'object',
      properties: {
        path: { type: 'string', description: PATH_DESCRIPTION },
        ignore: { type: 'array', items: { type: 'string' }, description: 'Glob patterns to ignore' },
      },
    },
  },

  async execute(input, context) {
    const path = resolveToolPath(input.path, context)
    await checkRealPath(path, context, 'read')
    const listed = orThrow(await sessionFiles(context)('listDir', { path }, context.signal))
    const isIgnored = createNameTest(input.ignore)
    const entries = unpackFolder(listed).filter(({ name }) => !isIgnored(name))
    return checkLength(JSON.stringify(entries), 'Leave some out with ignore, or find files with Glob.')
  },

  requiresApproval: (input, context) => needsReadApproval(resolveToolPath(input.path, context), context),
}

/** In characters. Reading longer patterns would hold up the window. */
const MOST_IGNORED = 4000

/** A listing has one level, so in a pattern such as "**\/node_modules/" only the name counts. */
function createNameTest(ignore: unknown): (name: string) => boolean {
  const patterns = (Array.isArray(ignore) ? ignore : []).map(String)
  if (patterns.join('').length > MOST_IGNORED) throw new Error('That is too much to ignore. Name less.')
  const ignored = patterns.map((pattern) => pattern.replace(/^(\*\*\/|\.\/)+/, '').replace(/\/[/*]*$/, ''))
  return readPathPatterns(ignored).accepts
}
