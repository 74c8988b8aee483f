/*
 * Chinese texts for the files that the assistant made, changed or showed.
 */
import type * as en from '../../en/tavrin/artifacts.ts'

/**
 * The \n in clickCopyDoublePreview puts the path on a line above the hint.
 */
export const artifacts: typeof en.artifacts = {
  noArtifacts: '暂无产物',
  noArtifactsDesc: '助手创建或编辑的文件将显示在这里',
  modifiedFiles: '已修改文件',
  shownFiles: '已展示文件',
  deletedFiles: '已删除文件',
  new: '{{count}} 个新建',
  edited: '{{count}} 个编辑',
  clickCopyDoublePreview: '{{path}}\n点击复制路径 · 双击预览',
  copyPath: '复制路径',
  preview: '预览',
  loading: '加载中…',
  noPreview: '无法预览此文件',
  openInPreview: '在预览面板中打开',
  unknownName: '[路径未知]',
  unknownPath: '此次调用内容过长，只保留了一部分，其中没有路径。',
}
