import { toast } from 'sonner'
import { texts } from '../../../../locales/texts.ts'

/** Called when a cell's row has gone from the file. The notice shows what was typed, so that it can be copied. */
export function refuseCell(_row: number, _column: number, text: string): void {
  toast.error(texts.t('spreadsheet.rowGone', { ns: 'layout' }), { description: text })
}
