import { texts } from '../../locales/texts.ts'
import { confirm } from '../ui/confirm.ts'

/** Asks the user whether the translating agent may read a file. The question shows on whichever page is open. */
export const mayRead = (path: string): Promise<boolean> =>
  confirm({
    title: texts.t('translatePage.mayRead', { ns: 'layout' }),
    description: texts.t('translatePage.mayReadHint', { ns: 'layout', path }),
    confirmLabel: texts.t('action.allow'),
    cancelLabel: texts.t('action.deny'),
  })
