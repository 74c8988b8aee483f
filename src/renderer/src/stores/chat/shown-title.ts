import { texts } from '../../locales/texts.ts'
import { UNTITLED } from './session.ts'

/** A conversation without a title is stored under one that never changes, and shown in the user's language. */
export const shownTitle = (title: string): string =>
  title === UNTITLED ? texts.t('sidebar.untitled', { ns: 'layout' }) : title
