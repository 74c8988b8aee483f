import { texts } from '../../locales/texts.ts'
import { confirm } from '../ui/confirm.ts'

/** Asks wherever the user is by now. */
export const mayRead = (path: string): Promise<boolean> =>
  confirm({
    title: texts.t('translatePage.mayRead', { ns: 'layout' }),
    description: texts.t('translatePage.mayReadHint', { ns: 'layout', path }),
    confirmLabel: texts.t('action.allow'),
    cancelLabel: texts.t('action.deny'),
  })
