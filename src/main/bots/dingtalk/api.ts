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
  groups?: { openConversationId?: string; name?: string; memberCount?: number }[]
  downloadUrl?: string
}

export function createDingTalkApi(appKey: string, appSecret: string) {
  const address = `${addressOf('DINGTALK_API', 'https://api.dingtalk.com')}/v1.0`

  const token = createToken(async () => {
    const json = { appKey, appSecret }
    const url = `${address}/oauth2/accessToken`
    const answer = await askJson<Answer>({ url, method: 'POST', json, mayRepeat: true })
    if (answer.accessToken) return { value: answer.accessToken, seconds: answer.expireIn ?? 7200 }
    const reason = `DingTalk auth failed: ${answer.message ?? `status ${answer.status}`}`
    throw answer.status >= 500 ? new NotYet(reason) : new OwnerNeeded(reason)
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
    if (status === 401 && !isSecond) {
      token.forget()
      return call(what, path, json, options, true)
    }
    const reason = `DingTalk ${what} failed: ${errmsg ?? message ?? code ?? `status ${status}`}`
    // "Forbidden.AccessDenied.QpsLimitForApi" and its like.
    throw code?.includes('Limit') ? new NotYet(reason) : new Error(reason)
  }

  return { token, call }
}
