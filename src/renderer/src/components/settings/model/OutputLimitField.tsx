/*
 * Sets the token limit by a typed number or a preset. Both go through `store` into the settings
 * store, and the input and the presets show the value that comes back from there.
 */
import { useSettingsStore } from '../../../stores/settings-store.ts'
import { Button } from '../../ui/Button.tsx'
import { Field } from '../../ui/Field.tsx'
import { NumberInput } from '../../ui/NumberInput.tsx'

/**
 * Takes the place of a limit of 0: `store(0)` saves 32000, while `store(8192)` saves 8192.
 */
const USUAL = 32_000
/**
 * A preset is marked only when it equals the stored limit exactly, so a typed 10000 marks none.
 */
const PRESETS = [8192, 16_384, USUAL, 64_000, 128_000]

/** A limit of 0 would make every service refuse the request. */
const store = (maxTokens: number) =>
  useSettingsStore.getState().updateSettings({ maxTokens: maxTokens || USUAL })

/** How long an answer may become, in tokens. */
export function OutputLimitField({ label, description }: { label: string; description?: string }) {
  const maxTokens = useSettingsStore((state) => state.maxTokens)
  return (
    <Field label={label} description={description}>
      {(control) => (
        <div className="flex flex-wrap items-center gap-2">
          <NumberInput {...control} className="w-28" value={maxTokens} onValueChange={store} />
          <div className="flex gap-1">
            {PRESETS.map((preset) => (
              <Button
                key={preset}
                size="sm"
                variant={preset === maxTokens ? 'primary' : 'ghost'}
                aria-pressed={preset === maxTokens}
                onClick={() => store(preset)}
              >
                {Math.round(preset / 1024)}K
              </Button>
            ))}
          </div>
        </div>
      )}
    </Field>
  )
}
