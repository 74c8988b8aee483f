import type { HttpRequest } from '#shared/services/api-proxy.ts'
import { RequestError, unanswered } from '../../base/api/request-error.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'

/**
 * So many characters are kept of a refusal. Some come with an address and numbers to report, and only the whole can be read.
 */
export const LONGEST_REFUSAL = 2000

/** Sends one request of a sign-in. Answers the body, which may be empty unless `emptyMessage` says what is missing then. */
export async function sendAuthRequest(request: HttpRequest, emptyMessage?: string): Promise<string> {
  const answer = await ipcClient.invoke('ApiProxy.request', request)
  if (answer.error !== undefined) throw unanswered(answer)
  const { statusCode, body } = answer
  if (!body && emptyMessage) throw new Error(emptyMessage)
  if (statusCode >= 400) throw new RequestError(body.slice(0, LONGEST_REFUSAL), statusCode)
  return body
}
