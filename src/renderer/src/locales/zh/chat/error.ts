/*
 * Chinese label and prefix for errors shown in the chat.
 */
import type * as en from '../../en/chat/error.ts'

export const error: typeof en.error = {
  label: '错误',
  before: '错误：',
}
