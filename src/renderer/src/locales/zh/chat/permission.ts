/*
 * Chinese texts for the chat's permission request: who asks, how risky it is and what an approval
 * covers.
 */
import type * as en from '../../en/chat/permission.ts'

/**
 * The keys of toolLabels are tool names, capitals included; only the values are translated.
 */
export const permission: typeof en.permission = {
  title: '需要权限',
  askedBy: '{{name}} 请求',
  askedIn: '来自会话“{{title}}”',
  dangerous: '危险',
  caution: '注意',
  safe: '安全',
  showFullInput: '显示完整输入',
  rememberTool: '允许后将在本会话中记住此工具',
  autoApproveAll: '自动批准所有',
  toolLabels: {
    Read: '读取文件',
    Write: '写入文件',
    Edit: '编辑文件',
    MultiEdit: '多处编辑',
    Bash: 'Shell 命令',
    LS: '列出目录',
    Glob: '查找文件',
    Grep: '搜索文件内容',
    TaskCreate: '创建任务',
    TaskGet: '获取任务',
    TaskUpdate: '更新任务',
    TaskList: '任务列表',
    Delete: '删除',
  },
}
