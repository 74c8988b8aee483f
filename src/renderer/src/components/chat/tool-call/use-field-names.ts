import { useTranslation } from 'react-i18next'
import { showHidden } from '../approval/show-hidden.ts'

/**
 * Names the fields of a call in the user's language. Those of other tools, such as an MCP server's, keep their own names,
 * which only their maker could explain.
 */
export function useFieldNames(isOwn: boolean): (field: string) => string {
  const { t } = useTranslation('chat')
  const names: Record<string, string> = t('permission.fields', { returnObjects: true })
  return (field) => (isOwn && Object.hasOwn(names, field) && names[field]) || showHidden(field)
}
