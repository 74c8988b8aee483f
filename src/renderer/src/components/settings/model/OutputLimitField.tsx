import { useSettingsStore } from '../../../stores/settings-store.ts'
import { Button } from '../../ui/Button.tsx'
import { Field } from '../../ui/Field.tsx'
import { Input } from '../../ui/Input.tsx'

const PRESETS = [8192, 16_384, 32_000, 64_000, 128_000]
const DEFAULT = 32_000

const store = (maxTokens: number) => useSettingsStore.getState().updateSettings({ maxTokens })

/** How long an answer may become, in tokens. */
export function OutputLimitField({ label, description }: { label: string; description?: string }) {
  const maxTokens = useSettingsStore((state) => state.maxTokens)
  return (
    <Field label={label} description={description}>
      {(control) => (
        <div className="flex flex-wrap items-center gap-2">
          <Input
            {...control}
            type="number"
            min={1}
            className="w-28"
            value={maxTokens}
            // No service answers a request for less than one token.
            onChange={({ target }) => store(Math.max(0, Number.parseInt(target.value, 10)) || DEFAULT)}
          />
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
