import { useTranslation } from 'react-i18next'
import { version } from '../../../../../../package.json'

export function VersionRow() {
  const { t } = useTranslation('settings', { keyPrefix: 'general' })
  return (
    <div className="ui-field">
      <div>{t('version')}</div>
      <div className="py-1">{t('currentVersion', { version })}</div>
    </div>
  )
}
