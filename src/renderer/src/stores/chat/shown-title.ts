import { texts } from '../../locales/texts.ts'
import { findPlugin } from '../bot-store.ts'
import { type Session, UNTITLED } from './session.ts'

/** A conversation without a title is stored under one that never changes, and shown in the user's language. */
export const shownTitle = (title: string): string =>
  title === UNTITLED ? texts.t('sidebar.untitled', { ns: 'layout' }) : title

/**
 * Notices call a bot's conversation by the name of the bot: its title is what people in the chat call themselves, which may
 * be anything.
 */
export function titleForNotice({ title = '', pluginId }: Partial<Session> = {}): string {
  return findPlugin(pluginId)?.name ?? shownTitle(title)
}
