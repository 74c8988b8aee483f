import type { enControls } from '../en/controls.ts'

export const zhControls: typeof enControls = {
  showText: '显示',
  hideText: '隐藏',
  loading: '加载中',
  notices: '通知',
}
