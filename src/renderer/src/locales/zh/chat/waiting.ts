import type * as en from '../../en/chat/waiting.ts'

export const waiting: typeof en.waiting = {
  notes: '正在读取 {{folder}} 中的笔记…',
}
