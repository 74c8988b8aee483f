/*
 * Offers a small popover for entering the key to the public directory and trying it out. What is
 * typed goes straight into the settings store, and the button at the end loads the public list
 * with it.
 */
import { Settings } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useSettingsStore } from '../../stores/settings-store.ts'
import { useSkillsStore } from '../../stores/skills-store.ts'
import { Button, IconButton } from '../ui/Button.tsx'
import { Field } from '../ui/Field.tsx'
import { PasswordInput } from '../ui/PasswordInput.tsx'
import { Popover } from '../ui/Popover.tsx'
import { openMarketSite } from './market-site.ts'

/** The key to the public directory, to be set right where it is missed. */
export function MarketProviderConfig() {
  const { t } = useTranslation('settings', { keyPrefix: 'skillsmarket' })
  // The field shows the stored key and writes each change back trimmed, so " abc " becomes "abc"
  // at once and there is no separate step for saving.
  const key = useSettingsStore((state) => state.skillsMarketApiKey)
  // The test is an ordinary load with an empty query: its outcome lands in the store's "market"
  // list, not in this popover.
  return (
    <Popover
      label={t('title')}
      align="end"
      className="skills-key"
      trigger={<IconButton label={t('title')} icon={<Settings />} />}
    >
      <h3>{t('title')}</h3>
      <p>{t('skillsmpDesc')}</p>
      <Field
        label={t('apiKey')}
        aside={
          <Button size="sm" variant="ghost" onClick={() => void openMarketSite()}>
            {t('getApiKey')}
          </Button>
        }
      >
        {(control) => (
          <PasswordInput
            {...control}
            value={key}
            placeholder={t('apiKeyPlaceholder')}
            onChange={({ target }) =>
              useSettingsStore.getState().updateSettings({ skillsMarketApiKey: target.value.trim() })
            }
          />
        )}
      </Field>
      <Button
        className="w-full"
        onClick={() => void useSkillsStore.getState().loadMarket('market', { query: '' })}
      >
        {t('test')}
      </Button>
    </Popover>
  )
}
