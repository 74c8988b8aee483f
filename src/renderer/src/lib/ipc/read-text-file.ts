/** A text file of this machine, whole. The host sends a failure as a text too, so the two are told apart here. */
import type { OrFailed } from '#shared/answers.ts'
import type { ChannelClient } from '#shared/channel/client.ts'
import { errorMessage } from '#shared/error-message.ts'

export async function readTextFile(ipc: ChannelClient, path: string): Promise<OrFailed<{ content: string }>> {
  try {
    const answer = await ipc.invoke('FsService.readFile', { path })
    if (typeof answer !== 'string')
      return { error: `Unexpected type of the read answer: ${path} is a picture` }
    const error = parseReadError(answer)
    return error === undefined ? { content: answer } : { error }
  } catch (error) {
    return { error: errorMessage(error) }
  }
}

/** The error of a failed read. A file whose own content merely looks similar has none. */
export function parseReadError(text: string): string | undefined {
  // Whole files pass here, so only what begins like a failure is parsed.
  if (!/^\s*\{\s*"error"/.test(text)) return undefined
  try {
    const value: Record<string, unknown> = JSON.parse(text)
    const isFailure = Object.keys(value).length === 1 && typeof value.error === 'string' && value.error.trim()
    return isFailure ? String(value.error) : undefined
  } catch {
    return undefined
  }
}
