/**
 * The voice messages of a chat. They are fetched only when the page asks for them, since no speech model may be chosen
 * there.
 */
import type { Served } from '#shared/channel/names.ts'
import { errorMessage } from '#shared/error-message.ts'
import type { BotManager } from './manager.ts'
import { ask } from './request.ts'

/** Telegram gives no larger files to bots, and speech services take little more. */
const LARGEST_BYTES = 20 * 1024 * 1024
const LONGEST_MS = 60_000
/** Some platforms send recordings as bytes of no named type. A failure comes as JSON or text, which is no sound. */
const SOUND = /^((audio|video)\/|application\/(octet-stream|ogg)\b)/i

export const downloadVoice =
  (manager: BotManager): Served<'PluginHost'>['downloadVoice'] =>
  async ({ pluginId, messageId, fileKey }, signal) => {
    try {
      const platform = await manager.find(pluginId)?.platform()
      if (!platform?.findVoice)
        throw new Error('The bot does not run, or its platform has no voice messages.')
      const { status, headers, body } = await ask({
        ...(await platform.findVoice(fileKey, messageId)),
        mostBytes: LARGEST_BYTES,
        signal: AbortSignal.any([signal, AbortSignal.timeout(LONGEST_MS)]),
      })
      if (status !== 200) throw new Error(`HTTP ${status}`)
      const mediaType = String(headers['content-type'] ?? 'application/octet-stream')
      if (!SOUND.test(mediaType)) throw new Error('This is no sound.')
      return { base64: body.toString('base64'), mediaType }
    } catch (error) {
      return { error: errorMessage(error) }
    }
  }
