/** Voice messages become texts, with the speech model that is chosen in the settings. */
import { errorMessage } from '#shared/error-message.ts'
import type { PluginSessionTask } from '#shared/services/bots.ts'
import { baseAddress } from '../../base/api/model-request.ts'
import { OPENAI } from '../../base/api/openai-api.ts'
import type { ProviderConfig } from '../../base/api/provider.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { useProviderStore } from '../../stores/provider-store.ts'
import { ensureProviderAuthReady } from '../provider-sign-in/provider-auth.ts'
import { normalizeMediaType, toUpload } from './voice-file.ts'

/** `notice` is what the chat is told when there is nothing to answer. */
type Voice = { text: string; notice?: undefined } | { text?: undefined; notice: string }

export async function hearVoice(task: PluginSessionTask, signal: AbortSignal): Promise<Voice> {
  const { audio, pluginId, messageId, content } = task
  // Only there can the recording be fetched.
  if (!audio || task.pluginType !== 'feishu-bot') return { text: content }
  const { activeSpeechProviderId: providerId, activeSpeechModelId: modelId } = useProviderStore.getState()
  if (!providerId || !modelId) return { notice: NOTICES.noModel }
  if (!(await ensureProviderAuthReady(providerId))) return { notice: NOTICES.notSignedIn }
  const config = useProviderStore.getState().getSpeechProviderConfig()
  if (!config || config.type === 'anthropic') return { notice: NOTICES.otherFormat }

  const { fileKey, mediaType } = audio
  const request = { pluginId, messageId, fileKey, type: 'file' as const }
  const file = await ipcClient.invoke('PluginHost.downloadFeishuResource', request, signal)
  if (file.error !== undefined) return { notice: `语音下载失败：${file.error}` }
  const given = normalizeMediaType(file.mediaType)
  const isKnown = given !== '' && given !== 'application/octet-stream'
  try {
    const text = await transcribe(
      await toUpload(file.base64, isKnown ? given : normalizeMediaType(mediaType)),
      config,
      signal,
    )
    return { text: text.trim() ? text : '[语音已转写，但内容为空]' }
  } catch (error) {
    console.error('[PluginAutoReply] A voice message could not be transcribed:', error)
    return { notice: `语音转写失败：${/^HTTP \d+/.exec(errorMessage(error))?.[0] ?? '请稍后重试。'}` }
  }
}

const NOTICES = {
  noModel:
    '已收到语音消息，但未配置语音识别模型。请在设置 → 模型 → 语音识别模型中选择后再试。\nNo speech model is chosen yet: Settings → Model Configuration → Speech Model.',
  notSignedIn:
    '语音识别服务商认证未完成，请在设置 → 模型中完成认证后再试。\nThe provider of the speech model is not signed in to yet.',
  otherFormat:
    '语音识别需要 OpenAI 兼容服务商。请在设置 → 模型 → 语音识别模型中选择 OpenAI 兼容模型后再试。\nThe speech model has to be one of an OpenAI-compatible provider.',
}

async function transcribe(file: File, config: ProviderConfig, signal: AbortSignal): Promise<string> {
  const form = new FormData()
  form.append('file', file)
  form.append('model', config.model)
  // The platform writes the form, with the header that tells how its parts are divided.
  const message = new Response(form)
  const contentType = message.headers.get('content-type') ?? ''
  const body = new Uint8Array(await message.arrayBuffer())
  const address = baseAddress(config, OPENAI).replace(/(\/v1)?$/, '/v1/audio/transcriptions')
  const { apiKey, useSystemProxy } = config
  const answer = await ipcClient.invoke(
    'ApiProxy.request',
    {
      url: address,
      method: 'POST',
      headers: { ...(apiKey && { Authorization: `Bearer ${apiKey}` }), 'Content-Type': contentType },
      body,
      ...(useSystemProxy && { useSystemProxy }),
    },
    signal,
  )
  if (answer.error !== undefined) throw new Error(answer.error)
  const { statusCode, body: text } = answer
  if (statusCode < 200 || statusCode > 299) throw new Error(`HTTP ${statusCode} ${text.slice(0, 200)}`)
  return String(JSON.parse(text).text ?? '')
}
