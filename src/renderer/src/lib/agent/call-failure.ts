/** Tools tell in their output that they have failed, for models to read. Here it is read once, for everybody else. */
import type { ToolResultContent } from '../../base/api/messages.ts'
import { splitSubAgentHeader } from '../../base/api/sub-agent-header.ts'

export function hasFailed(name: string, output: ToolResultContent): boolean {
  if (typeof output !== 'string') return false
  return Boolean(readExitCode(name, output)) || readFailure(splitSubAgentHeader(output).body) !== undefined
}

/** Of a command that has ended. Also where the store kept only the beginning of its record. */
export function readExitCode(name: string, output: string): number | undefined {
  const code = name === 'Bash' ? /^\{"exitCode":(-?\d+)/.exec(output)?.[1] : undefined
  return code === undefined ? undefined : Number(code)
}

/** What a tool answers when it fails. */
export function readFailure(output: string): string | undefined {
  // Only what begins so: a long result is not worth the parsing.
  if (!/^\{\s*"(?:error|success)"/.test(output)) return undefined
  try {
    const { success, error } = JSON.parse(output)
    if (typeof error === 'string' && error) return error
    return success === false || error ? output : undefined
  } catch {
    return undefined
  }
}
