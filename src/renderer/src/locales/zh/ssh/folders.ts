/*
 * Chinese question whether to create a missing folder on the server.
 */
import type * as en from '../../en/ssh/folders.ts'

export const folders: typeof en.folders = {
  createTitle: '文件夹尚不存在',
  createQuestion: '在服务器上创建 {{path}} 吗？',
  create: '创建',
}
