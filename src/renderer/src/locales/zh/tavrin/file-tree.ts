/*
 * Chinese texts for the file tree.
 */
import type * as en from '../../en/tavrin/file-tree.ts'

/**
 * {{type}} in deleteConfirm directly follows 删除, so a noun such as 文件夹 fits: 删除文件夹「docs」？
 */
export const fileTree: typeof en.fileTree = {
  selectFolder: '选择工作目录以查看文件',
  newFile: '新建文件',
  newFolder: '新建文件夹',
  deleteConfirm: '删除{{type}}「{{name}}」？',
  gone: '删除后无法恢复。',
  folder: '文件夹',
  file: '文件',
  copyPath: '复制路径',
  insertPath: '插入路径到消息',
  closePreview: '关闭预览',
  unableToRead: '（无法读取文件）',
  stats: '{{folders}} 个文件夹 · {{files}} 个文件',
  notAllowed: '你没有权限更改此项。',
  notDeleted: '无法删除「{{name}}」。',
}
