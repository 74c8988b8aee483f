import { useTranslation } from 'react-i18next'
import { useSettingsStore } from '../../../stores/settings-store.ts'
import { Button } from '../../ui/Button.tsx'
import { Field } from '../../ui/Field.tsx'
import { Input } from '../../ui/Input.tsx'

const TIMEOUTS = [10_000, 30_000, 60_000, 120_000]

/** What cannot be read as a number, or is 0, stands for the usual value. */
const readNumber = (text: string, usual: number) => Number.parseInt(text, 10) || usual

export function SearchLimits() {
  const { t } = useTranslation('settings', { keyPrefix: 'websearch' })
  const { webSearchMaxResults, webSearchTimeout, updateSettings } = useSettingsStore()
  return (
    <>
      <Field label={t('maxResults')} description={t('maxResultsDesc')}>
        {(control) => (
          <Input
            {...control}
            type="number"
            min={1}
            max={20}
            className="w-28"
            value={webSearchMaxResults}
            onChange={({ target }) => updateSettings({ webSearchMaxResults: readNumber(target.value, 5) })}
          />
        )}
      </Field>
      <Field label={t('timeout')} description={t('timeoutDesc')}>
        {(control) => (
          <div className="flex flex-wrap items-center gap-2">
            <Input
              {...control}
              type="number"
              min={1000}
              max={120_000}
              step={1000}
              className="w-28"
              value={webSearchTimeout}
              onChange={({ target }) =>
                updateSettings({ webSearchTimeout: readNumber(target.value, 30_000) })
              }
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
