import type * as en from '../../en/chat/user-message.ts'

export const userMessage: typeof en.userMessage = {
  you: '你',
  copied: '已复制',
  edit: '编辑',
  saveAndResend: '保存并重发',
  imagePreview: '图片预览',
}
