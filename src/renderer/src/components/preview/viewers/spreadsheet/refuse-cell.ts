import { toast } from 'sonner'
import { texts } from '../../../../locales/texts.ts'

/** Whose row has gone from the file. What was typed can be read, and copied, in the notice. */
export function refuseCell(_row: number, _column: number, text: string): void {
  toast.error(texts.t('spreadsheet.rowGone', { ns: 'layout' }), { description: text })
}
