import type { enUpdates } from '../../locales/en/updates.ts'
import { texts } from '../../locales/texts.ts'

/** The id of the one notice that accompanies a new version from its offer to the restart. */
export const UPDATE_NOTICE = 'update'

type Text = Exclude<keyof typeof enUpdates, 'exit' | 'reload' | 'box' | 'reason' | 'work'>

export const t = (key: Text, values?: { version?: string; work?: string }) =>
  texts.t(key, { ns: 'updates', ...values })
