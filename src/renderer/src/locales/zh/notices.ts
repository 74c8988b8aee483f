import type { enNotices } from '../en/notices.ts'

export const zhNotices: typeof enNotices = {
  connection: {
    replaced: 'Zenthari 已在另一个窗口中打开',
    replacedDescription: '它同一时间只在一个窗口中工作。你也可以改在这里继续。',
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
}
