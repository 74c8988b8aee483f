import { NotYet, OwnerNeeded } from '../failures.ts'
import { addressOf, askJson, type PlatformRequest } from '../request.ts'
import { createToken } from '../token.ts'

/** How the platform tells that something went wrong differs from call to call. */
export interface Answer {
  code?: string
  message?: string
  success?: boolean
  errcode?: number | string
  errmsg?: string
  accessToken?: string
  expireIn?: number
  processQueryKey?: string
  /** People who get no more messages today, or this minute. */
  flowControlledStaffIdList?: string[]
  invalidStaffIdList?: string[]
  endpoint?: string
  ticket?: string
  openConversationIds?: string[]
  downloadUrl?: string
  result?: {
    /** Of a card. */
    deliverResults?: { success?: boolean; errorMsg?: string }[]
    /** Of a group. */
    title?: string
    memberCount?: number
  }
}

/** True for codes such as "Forbidden.AccessDenied.QpsLimitForApi", which come with more than one status. */
const isAskedTooOften = ({ code }: Answer) => code?.includes('Limit') === true

/** The token has expired, or was replaced by a newer one. */
const BAD_TOKEN = 'InvalidAuthentication'

export const getAddress = () => `${addressOf('DINGTALK_API', 'https://api.dingtalk.com')}/v1.0`

/** Answers the address at which the platform tells its news. */
export async function openConnection(
  clientId: string,
  clientSecret: string,
  subscriptions: { type: string; topic: string }[],
): Promise<string> {
  const { endpoint, ticket, message, status } = await askJson<Answer>({
    url: `${getAddress()}/gateway/connections/open`,
    method: 'POST',
    // Without this header, the platform answers with XML.
    headers: { Accept: 'application/json' },
    json: { clientId, clientSecret, ua: '', subscriptions },
    mayRepeat: true,
  })
  if (endpoint && ticket) return `${endpoint}?ticket=${ticket}`
  throw new Error(`DingTalk opens no connection: ${message ?? `status ${status}`}`)
}

export function createDingTalkApi(appKey: string, appSecret: string) {
  const address = getAddress()

  const token = createToken(async () => {
    const json = { appKey, appSecret }
    const url = `${address}/oauth2/accessToken`
    const answer = await askJson<Answer>({ url, method: 'POST', json, mayRepeat: true })
    if (answer.accessToken) return { value: answer.accessToken, seconds: answer.expireIn ?? 7200 }
    const reason = `DingTalk auth failed: ${answer.message ?? `status ${answer.status}`}`
    throw answer.status >= 500 || isAskedTooOften(answer) ? new NotYet(reason) : new OwnerNeeded(reason)
  })

  const call = async (
    what: string,
    path: string,
    json: object,
    options: Pick<PlatformRequest, 'method' | 'mayRepeat'> = {},
    isSecond = false,
  ): Promise<Answer> => {
    const headers = { 'x-acs-dingtalk-access-token': await token.get() }
    const answer = await askJson<Answer>({
      url: `${address}/${path}`,
      method: 'POST',
      headers,
      json,
      ...options,
    })
    const { status, code, success, errcode, errmsg, message } = answer
    if (status < 400 && !code && success !== false && !Number(errcode)) return answer
    if (code === BAD_TOKEN && !isSecond) {
      token.forget()
      return call(what, path, json, options, true)
    }
    const reason = `DingTalk ${what} failed: ${errmsg ?? message ?? code ?? `status ${status}`}`
    throw isAskedTooOften(answer) ? new NotYet(reason) : new Error(reason)
  }

  return { token, call }
}
