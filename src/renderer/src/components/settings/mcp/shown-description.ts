import { texts } from '../../../locales/texts.ts'

/** The server that comes with the application is stored with a Chinese description; users see it in their own language. */
export function shownDescription(stored: string | null | undefined): string {
  const description = stored ?? ''
  const isOwn = description === texts.getFixedT('zh', 'settings')('mcp.browser')
  return isOwn ? texts.t('mcp.browser', { ns: 'settings' }) : description
}
