/*
 * Sets the temperature by a slider from 0 to 1 or by named presets below it. Both write through
 * `store` and read the settings store, so pressing a preset also moves the slider.
 */
import { useTranslation } from 'react-i18next'
import { useSettingsStore } from '../../../stores/settings-store.ts'
import { Field } from '../../ui/Field.tsx'
import { Slider } from '../../ui/Slider.tsx'

/**
 * Each pair holds a temperature and the end of its translation key: 0.3 is labelled by
 * 'model.balanced'. A button is marked only if its value equals the stored temperature, so 0.5
 * marks none.
 */
const PRESETS = [
  [0, 'precise'],
  [0.3, 'balanced'],
  [0.7, 'creative'],
  [1, 'random'],
] as const

const store = (temperature: number) => useSettingsStore.getState().updateSettings({ temperature })

export function TemperatureField() {
  const { t } = useTranslation('settings')
  const temperature = useSettingsStore((state) => state.temperature)
  return (
    <Field label={t('model.temperature')} description={t('model.temperatureDesc')}>
      {(control) => (
        <div>
          <TemperatureSlider {...control} />
          <div className="flex justify-between">
            {PRESETS.map(([value, name]) => (
              <button
                key={name}
                type="button"
                aria-pressed={value === temperature}
                className="rounded-sm text-xs text-ink-faint hover:text-ink aria-pressed:font-medium aria-pressed:text-ink"
                onClick={() => store(value)}
              >
                {t(`model.${name}`)}
              </button>
            ))}
          </div>
        </div>
      )}
    </Field>
  )
}

/**
 * Reads the store itself and takes only an id and a label reference, so it also works without the
 * presets, inside another labelled field.
 */
export function TemperatureSlider(control: { id: string; 'aria-labelledby': string }) {
  const temperature = useSettingsStore((state) => state.temperature)
  return (
    <div className="flex items-center gap-3">
      <Slider {...control} min={0} max={1} step={0.1} value={temperature} onValueChange={store} />
      <output className="w-6 text-right font-mono text-xs">{temperature}</output>
    </div>
  )
}
