/*
 * Chinese names for the entries of the navigation rail.
 */
import type * as en from '../../en/layout/nav-rail.ts'

export const navRail: typeof en.navRail = {
  conversations: '会话',
  skills: '技能',
  translate: '翻译',
  ssh: 'SSH',
  settings: '设置',
}
