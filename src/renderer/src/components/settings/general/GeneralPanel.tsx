/*
 * Puts the general settings page together from its fields, in the order in which the user sees
 * them. The parts take no state from here: they read and write the stores themselves, so they can
 * be moved without rewiring. Only the theme field gets its texts as props. Rules separate the
 * form, the switches, the data cards and the reset button.
 */
import { useTranslation } from 'react-i18next'
import { PanelHeading } from '../page/PanelHeading.tsx'
import { AccountRow } from './AccountRow.tsx'
import { LanguageField, ThemeField } from './appearance-fields.tsx'
import { BehaviourSwitches } from './BehaviourSwitches.tsx'
import { DataManagement } from './DataManagement.tsx'
import { HelpAddressField } from './HelpAddressField.tsx'
import { ResetButton } from './ResetButton.tsx'
import { SystemPromptField } from './SystemPromptField.tsx'
import { VersionRow } from './VersionRow.tsx'

export function GeneralPanel() {
  const { t } = useTranslation('settings')
  return (
    <>
      <PanelHeading title={t('general.title')}>{t('general.subtitle')}</PanelHeading>
      <div className="ui-form">
        {/* The language comes first, for users who can't read the rest. */}
        <LanguageField />
        <ThemeField label={t('general.theme')} description={t('general.themeDesc')} />
        <VersionRow />
        <AccountRow />
        <SystemPromptField />
        <HelpAddressField />
      </div>
      <hr className="my-5 border-line" />
      <BehaviourSwitches />
      <hr className="my-5 border-line" />
      <DataManagement />
      <hr className="my-5 border-line" />
      <ResetButton />
    </>
  )
}
