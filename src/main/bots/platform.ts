/** What each platform does for a started bot. The rest is the same for all: see `running-bot.ts`. */
import type {
  PluginAudio,
  PluginGroup,
  PluginGroupMessage,
  PluginImage,
  PluginInstance,
  PluginProviderDescriptor,
  PluginQuote,
  PluginSent,
  PluginState,
} from '#shared/services/bots.ts'
import type { FeishuApi } from './feishu/api.ts'
import type { PlatformRequest } from './request.ts'

export interface Platform {
  /**
   * Proves the bot's credentials and begins to listen. What it fails with decides whether there is another attempt: see
   * `failures.ts`. Each attempt is a new call; the signal ends it, with whatever it has opened.
   */
  listen(signal: AbortSignal): Promise<Listening>
  /** Parts a text into as many messages as the platform needs for it. */
  split(text: string): string[]
  send(chatId: string, text: string): Promise<PluginSent>
  reply(message: { chatId: string; messageId: string }, text: string): Promise<PluginSent>
  /** The following exist only where the platform offers them. */
  getMessages?(chatId: string, count: number): Promise<PluginGroupMessage[]>
  listGroups?(): Promise<PluginGroup[]>
  /** True for a channel, which publishes what is sent to it: any number of people read it, and only its owners write. */
  isChannel?(chatId: string): Promise<boolean>
  /** The request that fetches a voice message; `fileKey` is that of its `audio`. */
  findVoice?(fileKey: string, messageId: string): Promise<PlatformRequest>
  openGrowingMessage?(chatId: string, text: string, replyTo: string | undefined): Promise<GrowingMessage>
  feishu?: FeishuApi
}

export interface Listening {
  /** Settles with the reason once the connection is lost. After an `OwnerNeeded`, nobody tries again. */
  lost: Promise<Error>
  note?: Note
}

/** A problem of a running bot that its owner should know about. */
export type Note = Pick<PluginState, 'problem' | 'reason'>

export interface GrowingMessage {
  /** Parts the text into what fits into this message, and the rest. */
  cut(text: string): [string, string]
  /** Replaces the message's text. */
  show(text: string, isLast: boolean): Promise<void>
}

export interface IncomingMessage {
  chatId: string
  /** Empty where the platform gives none. */
  messageId: string
  content: string
  chatName?: string | undefined
  chatType?: 'p2p' | 'group' | undefined
  senderId?: string | undefined
  senderName?: string | undefined
  images?: PluginImage[] | undefined
  audio?: PluginAudio | undefined
  repliesTo?: PluginQuote | undefined
}

/**
 * What is known of a message at once. Its pictures may take time to fetch, and a question must not overtake the picture that
 * it is about.
 */
export interface MessageHead {
  chatId: string
  messageId: string
  /** Set when this is no message, but the news that the chat had this id until now. */
  formerId?: string | undefined
  /** Where the platform tells who writes. */
  senderId?: string | undefined
  /** In milliseconds, where the platform tells it. */
  timestamp?: number | undefined
}

/** Takes a message and returns at once. The message is dropped when `read` answers nothing. */
export type Hear = (
  head: MessageHead,
  read: () => IncomingMessage | undefined | Promise<IncomingMessage | undefined>,
) => void

/**
 * `tellOwner` replaces the bot's note; undefined takes it away. `tellLost` is for a message that the platform had taken, and
 * then did not deliver.
 */
export type OpenPlatform = (
  bot: PluginInstance,
  hear: Hear,
  tellOwner: (note: Note | undefined) => void,
  tellLost: (messageId: string, reason: string) => void,
) => Platform

/** The code of a platform is loaded with the first bot on it. */
export const loadPlatform: Record<PluginProviderDescriptor['type'], () => Promise<OpenPlatform>> = {
  'feishu-bot': async () => (await import('./feishu/feishu.ts')).openFeishu,
  'dingtalk-bot': async () => (await import('./dingtalk/dingtalk.ts')).openDingTalk,
  'telegram-bot': async () => (await import('./telegram/telegram.ts')).openTelegram,
  'discord-bot': async () => (await import('./discord/discord.ts')).openDiscord,
  'whatsapp-bot': async () => (await import('./whatsapp/whatsapp.ts')).openWhatsApp,
  'wecom-bot': async () => (await import('./wecom/wecom.ts')).openWeCom,
}
