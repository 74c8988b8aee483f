/** Changing places in the files of the session. What fails before the write leaves the file as it was. */
import type { OrFailed } from '#shared/answers.ts'
import { failure, orThrow, toError } from '../../base/ipc/or-failed.ts'
import { sessionFiles } from '../../base/ipc/session-files.ts'
import { describeChange, hashText } from '../../base/ipc/text-change.ts'
import { createPause } from '../../base/pause.ts'
import type { ApprovalNeed } from '../../stores/agent/tool-calls.ts'
import { checkNewText, checkText } from './check-text.ts'
import { applyEdit, describeLikely, type ExactEdit, findLines } from './exact-edits.ts'
import { checkRealPath, needsReadApproval, needsWriteApproval } from './file-reach.ts'
import { getKnownHash, setKnownHash } from './known-texts.ts'
import { isPicture } from './pictures.ts'
import { PATH_DESCRIPTION, resolveToolPath } from './tool-paths.ts'
import type { ToolContext, ToolHandler } from './tool-types.ts'
import { EDIT_DESCRIPTION, MULTI_EDIT_DESCRIPTION } from './write-descriptions.ts'
import { advise, type CheckedFile, type WriteRequest, write } from './write-tool.ts'

/**
 * Replaces a text in a file that exists, in its first place or everywhere. The new text is made in
 * memory, and the file is written only when every check has passed.
 */
export const editHandler: ToolHandler = {
  forStrangers: 'unasked',
  group: 'fileSystem',
  changedFile: (input) => input.file_path,
  definition: {
    name: 'Edit',
    description: EDIT_DESCRIPTION,
    inputSchema: {
      type: 'object',
      properties: {
        file_path: { type: 'string', description: PATH_DESCRIPTION },
        old_string: { type: 'string', description: 'The text to replace' },
        new_string: {
          type: 'string',
          description: 'The text to replace it with (must be different from old_string)',
        },
        replace_all: {
          type: 'boolean',
          description: 'Replace all occurences of old_string (default false)',
        },
      },
      required: ['file_path', 'old_string', 'new_string'],
    },
  },

  async execute(input, context) {
    const { old_string: oldText, new_string: newText } = input
    // Empty strings pass: an empty `new_string` deletes the text that was found.
    if (typeof oldText !== 'string' || typeof newText !== 'string') {
      throw new Error('Edit requires the strings "old_string" and "new_string"')
    }
    const isEverywhere = Boolean(input.replace_all)
    if (isEverywhere && !oldText) throw new Error('Edit cannot use replace_all with an empty old_string')
    // The path is resolved before anything looks at it, so the checks, the reading and the writing
    // all concern the same file.
    const path = resolveToolPath(input.file_path, context)
    if (isPicture(path)) throw new Error('Edit only supports text files')
    const file = await checkEdited(path, context)
    // Every failure to read ends the call here, that of a missing file included, while MultiEdit
    // goes on and makes the file.
    const old = orThrow(await read(file, context))

    const edit = { oldText, newText, isEverywhere }
    const changed = applyEdit(old.content, edit)
    // Compares with undefined, since an empty result is a success: "abc" replaced by "" in a file
    // that holds only "abc" leaves "".
    if (changed === undefined)
      throw failure('noText', `old_string not found in file${describeLikely(old.content, oldText)}`)
    // Comes after the search, so equal texts that do not stand in the file still fail as not
    // found. Otherwise the call succeeds without a write.
    if (oldText === newText) return JSON.stringify({ success: true, note: UNCHANGED })
    await save(file, old.content, changed, context)
    // The lines are those of the old content. After `replace_all` no other place is left to be
    // named.
    return tellEdited(isEverywhere ? [] : describeOthers('old_string', old.content, oldText))
  },

  requiresApproval,
}

/** An edit also needs the right to read, since whether it finds its text tells what stands in the file. */
function requiresApproval(input: Record<string, unknown>, context: ToolContext): ApprovalNeed {
  // The need to approve reading comes first and is returned as it is. Only if there is none does
  // the need for writing decide.
  const isClosed = needsReadApproval(resolveToolPath(input.file_path, context), context)
  return isClosed || needsWriteApproval(input, context)
}

const UNCHANGED = 'Nothing has changed, because old_string and new_string are the same.'

/**
 * Applies a list of edits in their order to a text in memory and writes once at the end, so either
 * all of them reach the file or none. It also makes a file that does not exist yet.
 */
export const multiEditHandler: ToolHandler = {
  forStrangers: 'unasked',
  group: 'fileSystem',
  changedFile: (input) => input.file_path,
  definition: {
    name: 'MultiEdit',
    description: MULTI_EDIT_DESCRIPTION,
    inputSchema: {
      type: 'object',
      properties: {
        file_path: { type: 'string', description: PATH_DESCRIPTION },
        edits: {
          type: 'array',
          minItems: 1,
          description: 'Array of edit operations to perform sequentially on the file',
          items: {
            type: 'object',
            properties: {
              old_string: { type: 'string', description: 'The text to replace' },
              new_string: { type: 'string', description: 'The text to replace it with' },
              replace_all: {
                type: 'boolean',
                default: false,
                description: 'Replace all occurences of old_string (default false).',
              },
            },
            required: ['old_string', 'new_string'],
            additionalProperties: false,
          },
        },
      },
      required: ['file_path', 'edits'],
    },
  },

  async execute({ file_path: filePath, edits }, context) {
    if (typeof filePath !== 'string' || !filePath) {
      throw new Error('MultiEdit requires a non-empty "file_path" string')
    }
    if (!Array.isArray(edits) || !edits.length) {
      throw new Error('MultiEdit requires a non-empty "edits" array')
    }
    const path = resolveToolPath(filePath, context)
    if (isPicture(path)) throw new Error('MultiEdit only supports text files')
    const file = await checkEdited(path, context)
    const old = await read(file, context)
    // A missing file is no failure here. Any other error keeps its code and only gets a longer
    // message.
    if (old.error !== undefined && old.code !== 'ENOENT') {
      throw toError({ ...old, error: `MultiEdit read failed: ${old.error}` })
    }
    // Undefined stands for a new file and "" for an empty one that exists. `save` tells them apart
    // by this.
    const before = old.error === undefined ? old.content : undefined
    // Only a new file is judged by its name. One that exists has had its content checked in
    // `read`.
    if (before === undefined) checkNewText(path)
    let content = before ?? ''
    const notes: string[] = []
    const pause = createPause()
    for (const [index, given] of edits.entries()) {
      // The window gets time to draw between the edits, since each may go through a long text.
      await pause()
      // Stops a cancelled call between two edits, when nothing has been written yet.
      context.signal.throwIfAborted()
      // An entry with a mistake is noticed only at its turn, which is early enough, since the
      // write comes after the last one.
      const edit = readListed(given, index)
      const changed = applyEdit(content, edit)
      const { oldText, isEverywhere } = edit
      if (changed === undefined)
        throw failure(
          'noText',
          `MultiEdit edits[${index}] old_string not found in file${describeLikely(content, oldText)}`,
        )
      // Has to run before `content` is replaced: the lines it names are those after the earlier
      // edits and before this one.
      if (!isEverywhere) notes.push(...describeOthers(`edits[${index}]`, content, oldText))
      // The next edit searches this result. With "a" to "b" and then "b" to "c", a file that holds
      // "a" ends as "c".
      content = changed
    }
    await save(file, before, content, context)
    return tellEdited(notes)
  },

  requiresApproval,
}

/**
 * Checks one entry of the list, which comes from the model in any form. Equal texts fail here,
 * while Edit lets them pass with a note.
 */
function readListed(edit: unknown, index: number): ExactEdit {
  // Makes the error without throwing it, so that `throw` stands at each check and TypeScript knows
  // the types after it. The index counts from 0.
  const fail = (problem: string) => new Error(`MultiEdit edits[${index}] ${problem}`)
  if (typeof edit !== 'object' || edit === null) throw fail('must be an object')
  const {
    old_string: oldText,
    new_string: newText,
    replace_all: replaceAll,
  } = edit as Record<string, unknown>
  if (typeof newText !== 'string') throw fail('requires a string new_string')
  if (typeof oldText !== 'string') throw fail('requires an old_string string')
  if (oldText === newText) throw fail('old_string and new_string must differ')
  if (replaceAll && !oldText) throw fail('cannot use replace_all with an empty old_string')
  return { oldText, newText, isEverywhere: Boolean(replaceAll) }
}

/**
 * Names the other places with the text of an edit. An agent that takes the text for unique would never look whether the
 * right place has changed.
 */
function describeOthers(edit: string, content: string, oldText: string): string[] {
  // In a long text there may be millions of places, and counting them would hold up the window.
  const [first, ...others] = findLines(content, oldText, MOST_NAMED + 2)
  // Nothing to tell if the text stands in one place only.
  if (!others.length) return []
  const named = others.slice(0, MOST_NAMED).map(String)
  const places = new Intl.ListFormat('en').format(others.length > MOST_NAMED ? [...named, 'more'] : named)
  return [
    `More than one place has the text of ${edit}, and only the first was changed, in line ${first}. The same text also stands in line ${places}. If you meant another one, put that right.`,
  ]
}

const MOST_NAMED = 20

/**
 * Without notes, 0 is spread into the object, which adds no field.
 */
const tellEdited = (notes: string[]) =>
  JSON.stringify({ success: true, ...(notes.length && { note: notes.join(' ') }) })

/** Checks the file for writing and for reading, since an edit tells what stands in it. */
async function checkEdited(path: string, context: ToolContext): Promise<CheckedFile> {
  // Writing is checked first: where it is refused, the user need not be asked about reading.
  const realPath = await checkRealPath(path, context, 'write')
  // Called only for its refusal. The real path is the one that the check for writing gave.
  await checkRealPath(path, context, 'read')
  return { path, realPath }
}

/**
 * Hands back a failure to read as an answer, so that each tool decides what a missing file means,
 * but throws for content that is no plain text.
 */
async function read(file: CheckedFile, context: ToolContext): Promise<OrFailed<{ content: string }>> {
  const answer = await sessionFiles(context)('readText', { ...file, anyEncoding: true }, context.signal)
  if (answer.error === undefined) checkText(file.path, answer.content)
  return answer
}

/**
 * Writes the result for both tools and keeps up what the agent is known to have seen of the file.
 */
async function save(
  file: CheckedFile,
  before: string | undefined,
  after: string,
  context: ToolContext,
): Promise<void> {
  // A new file is sent whole. For an existing one the change is described against the old text,
  // and `replaces` is compared below with the hash that the agent knows.
  const change: Omit<WriteRequest, keyof CheckedFile> =
    before === undefined ? { content: after } : await describeChange(before, after)
  const answer = await write({ ...file, ...change }, context)
  // Throws before the known hash is touched, so after a failed write it still belongs to the old
  // text.
  if (answer.error !== undefined) throw toError(advise(answer))
  // The agent knows the new text only if it knew the whole old one.
  if (getKnownHash(context, file.path) === change.replaces)
    setKnownHash(context, file.path, await hashText(after))
}
