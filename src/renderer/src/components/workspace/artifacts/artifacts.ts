/** The files that the calls of a conversation have written, worked out from the calls alone. */
import type { ToolCallView } from '../../chat/tool-call/call-view.ts'

const FILE_TOOLS = ['Write', 'Edit', 'MultiEdit']
const DELETE_TOOLS = ['Delete']
/** Tools that show a file. They alone tell of files that a command has made, such as documents. */
const SHOW_TOOLS = ['OpenPreview']

export const concernsFiles = ({ name }: { name: string }) =>
  [...FILE_TOOLS, ...DELETE_TOOLS, ...SHOW_TOOLS].includes(name)

export interface Artifact {
  /** As the agent has named the file; empty when its calls do not tell. */
  path: string
  latest: ToolCallView
  count: number
  /** The agent has created the file. */
  isNew: boolean
  /** All that is known of the file is that the agent has shown it. */
  isShown?: boolean
}

/** One artifact for each file, in the order in which they were first touched. `locate` says where a path leads. */
export function findArtifacts(
  calls: ToolCallView[],
  locate = (path: string) => path,
): { modified: Artifact[]; deleted: Artifact[] } {
  const modified = new Map<string, Artifact>()
  const deleted: Artifact[] = []
  for (const call of calls) {
    // Skips calls that are under way or have failed. An interrupted one ("unknown") may have written its file.
    if (!/completed|unknown/.test(call.status)) continue
    const path = extractArtifactPath(call.input)
    if (DELETE_TOOLS.includes(call.name)) deleted.push({ path, latest: call, count: 1, isNew: false })
    const key = path ? `path ${locate(path)}` : `call ${call.toolUseId}`
    const before = modified.get(key)
    if (SHOW_TOOLS.includes(call.name) && !before)
      modified.set(key, { path, latest: call, count: 1, isNew: false, isShown: true })
    if (!FILE_TOOLS.includes(call.name)) continue
    const isNew = (call.name === 'Write' && !call.replaced) || before?.isNew === true
    modified.set(key, { path, latest: call, count: (before?.count ?? 0) + 1, isNew })
  }
  return { modified: [...modified.values()], deleted }
}

/**
 * The file that the agent wrote last, which is shown until the user chooses another. Only calls that have ended count:
 * before that, a path may lack its end, and would then be shown for good. Failed calls come last, since many of them leave
 * no file.
 */
export function findLatestPath(calls: ToolCallView[]): string {
  const ended = calls.filter(
    ({ name, input, status }) =>
      [...FILE_TOOLS, ...SHOW_TOOLS].includes(name) &&
      (status === 'completed' || status === 'error') &&
      extractArtifactPath(input),
  )
  const latest = ended.findLast((call) => call.status !== 'error') ?? ended.at(-1)
  return latest ? extractArtifactPath(latest.input) : ''
}

/** The stores keep only a part of a long input, and the beginning of its JSON as `preview`. */
export function extractArtifactPath(input: Record<string, unknown>): string {
  const path = String(input.file_path ?? input.path ?? '').trim()
  if (path || typeof input.preview !== 'string') return path
  for (const name of ['file_path', 'path']) {
    const found = new RegExp(`"${name}"\\s*:\\s*"([^"]+)"`).exec(input.preview)?.[1]
    if (found) return decodePreviewPath(found).trim()
  }
  return ''
}

function decodePreviewPath(text: string): string {
  return text.replaceAll('\\\\', '\\').replaceAll('\\"', '"').replaceAll('\\/', '/')
}
