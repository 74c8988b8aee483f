import { useTranslation } from 'react-i18next'
import { formatDate } from '../../jobs/format.ts'

/** When a message was written; under the pointer only, outside the column. */
export function MessageTime({ at }: { at: number }) {
  // Has the time drawn again when the language changes.
  useTranslation()
  return <span className="under-pointer">{formatDate(at, 'time')}</span>
}
