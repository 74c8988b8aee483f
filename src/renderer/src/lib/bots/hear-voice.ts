/** Voice messages become texts, with the speech model that is chosen in the settings. */
import type { PluginAudio, PluginSessionTask } from '#shared/services/bots.ts'
import { VOICE_NOTE } from '#shared/voice-note.ts'
import { baseAddress, keyHeaders, operationUrl } from '../../base/api/address.ts'
import { OPENAI } from '../../base/api/openai-api.ts'
import type { ProviderConfig } from '../../base/api/provider.ts'
import { RequestError, unanswered } from '../../base/api/request-error.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { texts } from '../../locales/texts.ts'
import { useProviderStore } from '../../stores/provider-store.ts'
import { ensureProviderAuthReady } from '../provider-sign-in/provider-auth.ts'
import { tellOutsiders } from './outside-text.ts'
import { normalizeMediaType, toUpload } from './voice-file.ts'

const LONGEST_HEARING_MS = 120_000

/**
 * `text` has the spoken words in the place of the `VOICE_NOTE`. `notice` tells the chat why there are none, `reason` the
 * owner.
 */
type Voice = { text: string; notice?: string | undefined; reason?: string | undefined }

export async function hearVoice(task: PluginSessionTask, signal: AbortSignal): Promise<Voice> {
  const { audio, content } = task
  if (!audio) return { text: content }
  const { words, notice, reason } = await understand(task, audio, signal)
  return words === undefined
    ? { text: content.replace(VOICE_NOTE, NOT_UNDERSTOOD), notice, reason }
    : { text: content.replace(VOICE_NOTE, () => words) }
}

const NOT_UNDERSTOOD = '[User sent an audio message that could not be understood]'

async function understand(
  { pluginId, messageId }: PluginSessionTask,
  { fileKey, mediaType }: PluginAudio,
  signal: AbortSignal,
): Promise<
  | { words: string; notice?: undefined; reason?: undefined }
  | { words?: undefined; notice: string; reason?: string }
> {
  const { activeSpeechProviderId: providerId, activeSpeechModelId: modelId } = useProviderStore.getState()
  if (!providerId || !modelId)
    return { notice: CANNOT_LISTEN, reason: texts.t('bots.voice.noModel', { ns: 'chat' }) }
  if (!(await ensureProviderAuthReady(providerId)))
    return { notice: CANNOT_LISTEN, reason: texts.t('bots.voice.notSignedIn', { ns: 'chat' }) }
  const config = useProviderStore.getState().getSpeechProviderConfig()
  if (!config || config.type === 'anthropic')
    return { notice: CANNOT_LISTEN, reason: texts.t('bots.voice.otherFormat', { ns: 'chat' }) }

  const file = await ipcClient.invoke('PluginHost.downloadVoice', { pluginId, messageId, fileKey }, signal)
  if (file.error !== undefined) {
    console.error('[PluginAutoReply] A voice message could not be fetched:', file.error)
    return { notice: `语音下载失败：${tellOutsiders(file.error)}\nThe voice message could not be fetched.` }
  }
  const given = normalizeMediaType(file.mediaType)
  const isKnown = given !== 'application/octet-stream'
  try {
    const upload = await toUpload(file.base64, isKnown ? given : normalizeMediaType(mediaType))
    if (!upload) return { notice: TOO_LONG }
    const words = await transcribe(upload, config, signal)
    return { words: words.trim() ? words : '[语音已转写，但内容为空]' }
  } catch (error) {
    console.error('[PluginAutoReply] A voice message could not be transcribed:', error)
    const status = error instanceof RequestError && error.status
    const reason = status ? `HTTP ${status}` : '请稍后重试。'
    return { notice: `语音转写失败：${reason}\nThe voice message could not be understood.` }
  }
}

/** Says nothing of the settings, about which the people of a chat can do nothing. */
const CANNOT_LISTEN =
  '这里无法收听语音消息，请发送文字。\nI cannot listen to voice messages here. Please write to me.'
const TOO_LONG =
  '语音太长，请发送较短的语音或文字。\nThis voice message is too long. Please send a shorter one, or write.'

async function transcribe(file: File, config: ProviderConfig, signal: AbortSignal): Promise<string> {
  const form = new FormData()
  form.append('file', file)
  form.append('model', config.model)
  // `Response` writes the form, with the header that tells how its parts are divided.
  const message = new Response(form)
  const contentType = message.headers.get('content-type') ?? ''
  const body = new Uint8Array(await message.arrayBuffer())
  const base = baseAddress(config, OPENAI)
  // `/v1` is left out where the address already ends in a version, as that of some services does.
  const url = operationUrl(/\/v\d+$/.test(base) ? base : `${base}/v1`, '/audio/transcriptions')
  const { apiKey, useSystemProxy } = config
  const answer = await ipcClient.invoke(
    'ApiProxy.request',
    {
      url,
      method: 'POST',
      headers: { ...(apiKey && keyHeaders(url, apiKey)), 'Content-Type': contentType },
      body,
      limitMs: LONGEST_HEARING_MS,
      ...(useSystemProxy && { useSystemProxy }),
    },
    signal,
  )
  if (answer.error !== undefined) throw unanswered(answer)
  const { statusCode, body: text } = answer
  if (statusCode < 200 || statusCode > 299) throw new RequestError(text.slice(0, 200), statusCode)
  return String(JSON.parse(text).text ?? '')
}
