/*
 * Chinese texts shown when the app meets an unexpected error.
 */
import type * as en from '../../en/tavrin/error-boundary.ts'

export const errorBoundary: typeof en.errorBoundary = {
  title: '出了点问题',
  defaultMessage: '应用中发生了意外错误。',
  tryAgain: '重试',
  reloadApp: '重新加载',
  copyError: '复制错误信息',
  errorDetails: '错误详情',
}
