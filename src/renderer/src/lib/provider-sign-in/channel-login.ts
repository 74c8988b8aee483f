/** Signing in with a code that the provider sends by SMS or e-mail. */
import { RequestError } from '../../base/api/request-error.ts'
import { type JsonObject, parseObject } from '../../base/api/wire-json.ts'
import { failure } from '../../base/ipc/or-failed.ts'
import type { ChannelConfig, ChannelType } from '../../stores/provider/records.ts'
import { LONGEST_REFUSAL, sendAuthRequest } from './auth-request.ts'

/**
 * `buildRequest` wants `mobile` for the type 'sms' and `email` for 'email', and sends just the one
 * that fits.
 */
export interface ChannelRecipient {
  channelType: ChannelType
  mobile?: string
  email?: string
}

interface ChannelApplication {
  config: ChannelConfig
  appId: string
  appToken: string
}

/**
 * An empty body counts as success here: no message for that case is handed to `sendAuthRequest`,
 * and `readAnswer` turns blank text into an empty object.
 */
export async function sendChannelCode(args: ChannelApplication & ChannelRecipient): Promise<void> {
  checkApplication(args)
  readAnswer(await sendAuthRequest(buildRequest(args.config.vcodeUrl, args, {})))
}

export async function verifyChannelCode(
  args: ChannelApplication & ChannelRecipient & { code: string },
): Promise<{ accessToken: string }> {
  checkApplication(args)
  if (!args.code) throw failure('channelCodePlaceholder', 'Missing verification code')
  const request = buildRequest(args.config.tokenUrl, args, { code: args.code })
  // A body of mere blanks passes the check for an empty one, becomes an empty object in
  // `readAnswer` and then fails for want of a token.
  const answer = readAnswer(await sendAuthRequest(request, 'Empty token response'))
  if (!answer.access_token) throw new Error('Missing access_token in response')
  return { accessToken: String(answer.access_token) }
}

export async function fetchChannelUserInfo(
  config: ChannelConfig,
  accessToken: string,
): Promise<Record<string, unknown>> {
  if (!accessToken) throw new Error('Missing access token')
  const headers = { Authorization: `Bearer ${accessToken}` }
  return JSON.parse(
    await sendAuthRequest({ url: config.userUrl, method: 'GET', headers }, 'Empty user response'),
  )
}

/** Many services refuse with status 200, and say so only by a code in the body. */
function readAnswer(text: string): JsonObject {
  if (!text.trim()) return {}
  const answer = parseObject(text)
  // An answer without `code` counts as 0 and passes, as does 200, whether it comes as a number or
  // as text. With `code: 4003` the text '4003' is not in the list, and the body goes into the
  // error.
  if (!answer || !ACCEPTED.includes(String(answer.code ?? 0)))
    throw new RequestError(text.slice(0, LONGEST_REFUSAL), 200)
  return answer
}

const ACCEPTED = ['0', '200']

function checkApplication({ config, appId, appToken }: ChannelApplication): void {
  if (!appId) throw failure('channelAppIdPlaceholder', 'Missing appId')
  // Left undefined, `requiresAppToken` means that the token is needed; only an explicit false lets
  // a blank one through.
  if (!appToken.trim() && config.requiresAppToken !== false)
    throw failure('channelAppTokenPlaceholder', 'Missing appToken')
}

function buildRequest(
  url: string,
  { appId, appToken, channelType, mobile, email }: ChannelApplication & ChannelRecipient,
  code: { code?: string },
) {
  if (channelType === 'sms' && !mobile) throw failure('channelMobilePlaceholder', 'Missing mobile number')
  if (channelType === 'email' && !email) throw failure('channelEmailPlaceholder', 'Missing email address')
  const recipient = channelType === 'sms' ? { mobile } : { email }
  // A blank token adds no Authorization header, just as the empty `code` object from
  // `sendChannelCode` adds no field to the body.
  const token = appToken.trim()
  return {
    url,
    method: 'POST',
    headers: { 'Content-Type': 'application/json', ...(token && { Authorization: `Bearer ${token}` }) },
    body: JSON.stringify({ appid: appId, channel_type: channelType, ...code, ...recipient }),
  }
}
