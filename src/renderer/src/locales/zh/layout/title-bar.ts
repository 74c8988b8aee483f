/*
 * Chinese texts for the title bar.
 */
import type * as en from '../../en/layout/title-bar.ts'

/**
 * pending carries its own full-width brackets, so it can directly follow another text.
 */
export const titleBar: typeof en.titleBar = {
  changeAvatar: '更换头像',
  namePlaceholder: '输入你的名字',
  defaultName: '用户',
  openSourceEdition: '开源版',
  theme: '主题',
  themeLight: '切换亮色',
  themeDark: '切换暗色',
  language: '语言',
  showWindow: '显示窗口',
  pending: '（{{count}} 项待处理）',
}
