import { useTranslation } from 'react-i18next'
import { formatDate } from '../../jobs/format.ts'

/** When a message was written; under the pointer only, outside the column. */
export function MessageTime({ at }: { at: number }) {
  // Drawn again with another language.
  useTranslation()
  return <span className="under-pointer">{formatDate(at, 'time')}</span>
}
