/*
 * Chinese texts for the user's own message, with the warning that resending drops later ones.
 */
import type * as en from '../../en/chat/user-message.ts'

export const userMessage: typeof en.userMessage = {
  you: '你',
  copied: '已复制',
  edit: '编辑',
  restStays: '其余 {{count}} 个字符保持不变。',
  saveAndResend: '保存并重发',
  replaceLater: '要替换这条消息之后的所有内容吗？',
  laterGoToo: '你在它之后发送的消息及其回答也会消失。',
  imagePreview: '图片预览',
}
