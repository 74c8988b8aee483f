/*
 * Chinese texts for general controls: hidden text, loading, notices and pictures.
 */
import type { enControls } from '../en/controls.ts'

export const zhControls: typeof enControls = {
  showText: '显示',
  hideText: '隐藏',
  loading: '加载中',
  notices: '通知',
  closeNotices: '全部关闭（{{count}}）',
  picture: {
    tooLarge: '图片过大，无法在此显示',
    openOutside: '用其他程序打开',
    openFailed: '无法打开该文件',
  },
}
