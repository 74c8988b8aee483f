/*
 * Chinese texts for the settings page; poweredBy stays in English.
 */
import type * as en from '../../en/settings/page.ts'

export const page: typeof en.page = {
  back: '返回',
  title: '设置',
  subtitle: '偏好与模型设置',
  poweredBy: 'Powered by Zenthari',
}
