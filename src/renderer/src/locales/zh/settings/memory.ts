/*
 * Chinese texts for the editor of the global memory file, including the text a new file starts
 * with.
 */
import type * as en from '../../en/settings/memory.ts'

/**
 * The template is a string in backticks, so its line breaks and blank lines are part of the text.
 * Indenting it to match the code would put those spaces into the user's file.
 */
export const memory: typeof en.memory = {
  title: '全局记忆',
  subtitle: '管理 ~/.Zenthari/MEMORY.md，用于跨会话持久记忆',
  pathLabel: 'Memory 文件路径',
  pathUnavailable: '路径不可用',
  resolvePathFailed: '无法解析 ~/.Zenthari/MEMORY.md',
  reloadAction: '重新加载',
  effectiveHint: '系统提示词每次请求都会重新读取 MEMORY.md，因此改动会在下一次请求生效。',
  editorLabel: 'MEMORY.md 内容',
  editorPlaceholder: '在这里编写长期有效的记忆…',
  unsavedChanges: '有未保存更改',
  upToDate: '已是最新',
  lastSavedAt: '保存于 {{time}}',
  missingFileHint: 'MEMORY.md 尚不存在。已加载初始模板，点击保存即可创建文件。',
  saveAction: '保存',
  savingAction: '保存中…',
  resetAction: '重置',
  saved: '全局记忆已保存',
  loadFailed: '加载 MEMORY.md 失败：{{error}}',
  saveFailed: '保存 MEMORY.md 失败：{{error}}',
  changedConfirm: 'MEMORY.md 在你打开后又被修改，可能是助手改的。要用你的内容覆盖吗？',
  /** The text that the editor offers when there is no file yet. */
  template: `# MEMORY.md

这里的内容在 Zenthari 的所有会话中都有效。

## 长期偏好

- 在这里记录适用于所有项目的偏好。

## 已定的做法

- 在这里记录值得沿用的决定和工作习惯。

## 背景信息

- 在这里记录长期不变的事实和默认值（不含敏感信息）。

## 不要写在这里

- 密码、API Key 和其他凭据。
- 临时的调试记录，或只用一次的任务内容。
`,
}
