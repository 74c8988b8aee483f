/*
 * Chinese texts for what the chat is waiting for.
 */
import type * as en from '../../en/chat/waiting.ts'

/**
 * busyService and lostConnection end in 还有, so a remaining time must follow them.
 */
export const waiting: typeof en.waiting = {
  notes: '正在读取 {{folder}} 中的笔记…',
  server: '正在连接 {{machine}}…',
  firstWord: '正在等待 {{service}} 开始回答…',
  busyService: '{{service}} 繁忙，距下次重试还有',
  lostConnection: '与 {{service}} 的连接已中断，距下次重试还有',
  seconds: '{{count}} 秒',
  summary: '正在把之前的内容压缩成摘要…',
}
