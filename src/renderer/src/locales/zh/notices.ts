/*
 * Chinese texts for notices about the app as a whole: its connection, stored data, answers,
 * sign-in and the compression of the context. Several come in pairs, a short title and a longer
 * text whose key ends in Description.
 */
import type { enNotices } from '../en/notices.ts'

/**
 * doneDescription names {{to}} before {{from}}: 80 messages compressed to 12 read 模型现在读取 12
 * 条消息，而不是 80 条. In signIn.hints, oauth and channel have the same wording but remain two keys,
 * since the type asks for both.
 */
export const zhNotices: typeof enNotices = {
  connection: {
    replaced: 'Zenthari 已在另一个窗口中打开',
    replacedDescription: '同一时间只能在一个窗口中使用。你也可以改为在此继续。',
    useHere: '在此继续',
    lost: 'Zenthari 已停止运行',
    lostDescription: '你的会话已保存。重新启动后即可继续。',
  },
  storage: {
    unread: '无法读取你的会话',
    unsaved: '最近的更改尚未保存',
    damaged: {
      conversations: '部分会话已损坏，可读取的内容均已恢复',
      settings: '一个设置文件已损坏，其中的设置已恢复为默认值',
      keptAs: '损坏的文件保留在 {{path}}',
    },
    secretsInMemory: '密钥仅保留到退出为止',
    secretsInMemoryDescription: '此系统没有可用于保存密钥和密码的受保护存储。',
    secretsRefused: '密钥已锁定',
    secretsRefusedDescription:
      '系统未打开受保护的存储。解锁之前，已保存的密钥无法使用，新输入的密钥也不会保留。',
  },
  addressNotOpened: '无法从这里打开此地址',
  answerFailed: '回答失败',
  agentFinished: '代理已完成工作',
  agentWaits: '“{{title}}”中的代理在等你回答',
  teamWaits: '“{{title}}”中的团队在等你',
  teamWaitsDescription: '负责人已自行工作了很久。发送一条消息即可让它继续。',
  signIn: {
    noProvider: '没有可用的 AI 服务商',
    addressMissing: '需要地址',
    signInMissing: '需要登录',
    hints: {
      oauth: '请在设置中登录该服务商',
      channel: '请在设置中登录该服务商',
      apiKey: '请在设置中填写 API Key',
      ended: '登录已失效，请在设置中断开该服务商，然后重新连接',
      ofSession: '请在设置中登录会话的服务商',
      address: '请在设置中填写该服务商的地址',
      noProvider: '请在设置中配置 AI 服务商',
    },
  },
  dismiss: '点击 × 关闭',
  unhandled: '出现意外错误',
  compression: {
    began: '正在压缩上下文...',
    beganByHandDescription: '使用主模型生成详细记忆摘要',
    done: '上下文已压缩',
    doneDescription: '模型现在读取 {{to}} 条消息，而不是 {{from}} 条。你的对话保持不变。',
    failed: '压缩失败',
    refused: '无法压缩',
    noSession: '没有活跃的会话',
    isRunning: 'Agent 正在运行中，请等待完成后再手动压缩',
    needless: '无需压缩',
    needlessDescription: '当前消息数量不足以进行有效压缩',
  },
}
