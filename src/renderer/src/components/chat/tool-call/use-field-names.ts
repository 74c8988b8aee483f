import { useTranslation } from 'react-i18next'
import { showHidden } from '../approval/show-hidden.ts'

/** What the fields of a call are called. Those of somebody else's tool go by their own names: only its maker knows more. */
export function useFieldNames(isOwn: boolean): (field: string) => string {
  const { t } = useTranslation('chat')
  const names: Record<string, string> = t('permission.fields', { returnObjects: true })
  return (field) => (isOwn && Object.hasOwn(names, field) && names[field]) || showHidden(field)
}
