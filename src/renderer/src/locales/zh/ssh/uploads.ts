/*
 * Chinese texts for uploads and the question before replacing something.
 */
import type * as en from '../../en/ssh/uploads.ts'

/**
 * The keys of stage are stage names, so remote_unzip keeps its underscore.
 */
export const uploads: typeof en.uploads = {
  title: '上传',
  description: '压缩、上传和解压的进度',
  none: '暂无上传',
  failed: '上传失败',
  replaceTitle: '替换 {{name}}？',
  replaceFile: '已有同名文件，其内容将会丢失。',
  replaceFolder: '已有同名文件夹，其中的同名文件将被替换。',
  replace: '替换',
  stage: {
    compress: '正在压缩文件夹…',
    upload: '上传中…',
    remote_unzip: '正在服务器上解压…',
    cleanup: '正在清理…',
    done: '上传完成',
    error: '上传失败',
    canceled: '已取消',
  },
}
