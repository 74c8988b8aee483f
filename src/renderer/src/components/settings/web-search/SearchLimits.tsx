/*
 * Sets how many results a search returns and how long it may take. Both values are read from the
 * settings store and written back on each change. As the number field and the preset buttons share
 * webSearchTimeout, a change through one shows in the other.
 */
import { useTranslation } from 'react-i18next'
import { useSettingsStore } from '../../../stores/settings-store.ts'
import { Button } from '../../ui/Button.tsx'
import { Field } from '../../ui/Field.tsx'
import { NumberInput } from '../../ui/NumberInput.tsx'

/**
 * In milliseconds; the buttons divide by 1000, so 30_000 reads '30s'. Keep new entries within the
 * 1000 to 120_000 that the number field below accepts.
 */
const TIMEOUTS = [10_000, 30_000, 60_000, 120_000]

export function SearchLimits() {
  const { t } = useTranslation('settings', { keyPrefix: 'websearch' })
  const { webSearchMaxResults, webSearchTimeout, updateSettings } = useSettingsStore()
  // A preset is marked only when it equals the timeout exactly: 30_000 marks the second button,
  // while 45_000 marks none.
  return (
    <>
      <Field label={t('maxResults')} description={t('maxResultsDesc')}>
        {(control) => (
          <NumberInput
            {...control}
            min={1}
            max={20}
            className="w-28"
            value={webSearchMaxResults}
            onValueChange={(results) => updateSettings({ webSearchMaxResults: results })}
          />
        )}
      </Field>
      <Field label={t('timeout')} description={t('timeoutDesc')}>
        {(control) => (
          <div className="flex flex-wrap items-center gap-2">
            <NumberInput
              {...control}
              min={1000}
              max={120_000}
              step={1000}
              className="w-28"
              value={webSearchTimeout}
              onValueChange={(timeout) => updateSettings({ webSearchTimeout: timeout })}
            />
            <div className="flex gap-1">
              {TIMEOUTS.map((timeout) => (
                <Button
                  key={timeout}
                  size="sm"
                  variant={timeout === webSearchTimeout ? 'primary' : 'ghost'}
                  aria-pressed={timeout === webSearchTimeout}
                  onClick={() => updateSettings({ webSearchTimeout: timeout })}
                >
                  {timeout / 1000}s
                </Button>
              ))}
            </div>
          </div>
        )}
      </Field>
    </>
  )
}
