/** The files that the calls of a conversation have written, worked out from the calls alone. */
import type { ToolCallView } from '../../chat/tool-call/call-view.ts'

const FILE_TOOLS = ['Write', 'Edit', 'MultiEdit']
const DELETE_TOOLS = ['Delete']
/** What commands have made, such as a document, shows only when its agent does. */
const SHOW_TOOLS = ['OpenPreview']

export const concernsFiles = ({ name }: { name: string }) =>
  [...FILE_TOOLS, ...DELETE_TOOLS, ...SHOW_TOOLS].includes(name)

export interface Artifact {
  /** As the agent has named it; empty when its calls do not tell. */
  path: string
  latest: ToolCallView
  count: number
  /** It was not there before. */
  isNew: boolean
  /** All that is known is that its agent has shown it. */
  isShown?: boolean
}

/** One for each file, in the order in which they were first touched. `locate` says where a path leads. */
export function findArtifacts(
  calls: ToolCallView[],
  locate = (path: string) => path,
): { modified: Artifact[]; deleted: Artifact[] } {
  const modified = new Map<string, Artifact>()
  const deleted: Artifact[] = []
  for (const call of calls) {
    // What has not come to its end has made nothing yet, or nobody knows.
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
 * The file that the agent wrote last, which is shown until the user chooses another. Before a call has ended its path
 * may lack its end, which would then be shown for good, and there may be no file yet; nor is there after many a failure.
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

/** Of a long input only a part is kept, and the beginning of its JSON as `preview`. */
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
