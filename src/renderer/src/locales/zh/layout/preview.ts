/*
 * Chinese texts for the preview, with the question about unsaved changes in {{fileName}}.
 */
import type * as en from '../../en/layout/preview.ts'

export const preview: typeof en.preview = {
  markdownPreview: 'Markdown 预览',
  devServer: '开发服务器',
  modified: '已修改',
  preview: '预览',
  code: '代码',
  copied: '已复制',
  noViewer: '没有可用于此文件类型的查看器',
  unsavedChanges: '未保存的更改',
  unsavedChangesDesc: '{{fileName}} 有未保存的更改，你想怎么做？',
  discard: '丢弃',
}
