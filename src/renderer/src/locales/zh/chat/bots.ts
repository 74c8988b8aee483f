import type * as en from '../../en/chat/bots.ts'

export const bots: typeof en.bots = {
  undelivered: '此回复尚未送达聊天。',
}
