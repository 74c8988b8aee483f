/*
 * Labels in Chinese the field for writing a message, with its queue, attachments and working
 * folder.
 */
import type * as en from '../../en/chat/composer.ts'

/**
 * `attachable` states a size and formats, so it has to agree with what the check of attachments
 * accepts.
 */
export const composer: typeof en.composer = {
  title: '你的消息',
  options: '消息选项',
  queueTitle: '排队消息',
  queueHint: '当前这一步完成后按顺序发送',
  editQueued: '编辑排队消息',
  removeQueued: '移除排队消息',
  sendWhileRunning: '当前这一步完成后发送',
  picture: '图片 {{number}}',
  removePicture: '移除图片 {{number}}',
  removeText: '移除粘贴的文本',
  blindModel: '据目前所知，{{model}} 无法识别图片。',
  notAttached: '未能附加：{{names}}',
  attachable: '图片可以是不超过 20 MB 且未损坏的 PNG、JPEG、GIF 或 WebP 文件。',
  removeSkill: '不使用 {{name}}',
  currentFolder: '当前工作目录',
  noFolder: '尚未选择目录',
  onServer: '在服务器上',
  recentFolders: '最近使用的目录',
}
