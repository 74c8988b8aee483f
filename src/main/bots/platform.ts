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
  /** In as many messages as a text needs; each of them is sent by itself. */
  split(text: string): string[]
  send(chatId: string, text: string): Promise<PluginSent>
  reply(message: { chatId: string; messageId: string }, text: string): Promise<PluginSent>
  /** These where the platform offers it. */
  getMessages?(chatId: string, count: number): Promise<PluginGroupMessage[]>
  listGroups?(): Promise<PluginGroup[]>
  /** Whether what is sent there is published: any number of people read it, and only its owners write. */
  isChannel?(chatId: string): Promise<boolean>
  /** For the `fileKey` of an `audio` that it has told of. */
  findVoice?(fileKey: string, messageId: string): Promise<PlatformRequest>
  openGrowingMessage?(chatId: string, text: string, replyTo: string | undefined): Promise<GrowingMessage>
  feishu?: FeishuApi
}

export interface Listening {
  /** Settles with the reason once it hears nothing more; `OwnerNeeded` means that it never will. */
  lost: Promise<Error>
  note?: Note
}

/** What its owner should know of a bot although it runs. */
export type Note = Pick<PluginState, 'problem' | 'reason'>

export interface GrowingMessage {
  /** Parts what fits into it from the rest. */
  cut(text: string): [string, string]
  /** In the place of what it shows. */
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

/** Known at once. The rest may take time, and a question must not overtake the picture that it is about. */
export interface MessageHead {
  chatId: string
  messageId: string
  /** It is no message: the chat had this id until now. */
  formerId?: string | undefined
  /** Where the platform tells who writes. */
  senderId?: string | undefined
  /** In milliseconds, where the platform tells it. */
  timestamp?: number | undefined
}

/** Takes a message and returns at once. Nothing comes of one whose `read` answers nothing. */
export type Hear = (
  head: MessageHead,
  read: () => IncomingMessage | undefined | Promise<IncomingMessage | undefined>,
) => void

/** `tellOwner` replaces the note before it, or takes it away. `tellLost` is for a message that the platform had taken. */
export type OpenPlatform = (
  bot: PluginInstance,
  hear: Hear,
  tellOwner: (note: Note | undefined) => void,
  tellLost: (messageId: string, reason: string) => void,
) => Platform

/** Each is loaded with its first bot. */
export const loadPlatform: Record<PluginProviderDescriptor['type'], () => Promise<OpenPlatform>> = {
  'feishu-bot': async () => (await import('./feishu/feishu.ts')).openFeishu,
  'dingtalk-bot': async () => (await import('./dingtalk/dingtalk.ts')).openDingTalk,
  'telegram-bot': async () => (await import('./telegram/telegram.ts')).openTelegram,
  'discord-bot': async () => (await import('./discord/discord.ts')).openDiscord,
  'whatsapp-bot': async () => (await import('./whatsapp/whatsapp.ts')).openWhatsApp,
  'wecom-bot': async () => (await import('./wecom/wecom.ts')).openWeCom,
}
