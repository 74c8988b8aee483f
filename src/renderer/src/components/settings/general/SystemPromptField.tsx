/*
 * Edits the system prompt, with each keystroke going to the settings store and coming back as the
 * value of the textarea. An estimate of its tokens stands beside the description.
 */
import { useTranslation } from 'react-i18next'
import { formatTokens } from '../../../base/api/usage.ts'
import { useDebouncedTokens } from '../../../hooks/use-debounced-tokens.ts'
import { useSettingsStore } from '../../../stores/settings-store.ts'
import { Field } from '../../ui/Field.tsx'
import { Textarea } from '../../ui/Textarea.tsx'

export function SystemPromptField() {
  const { t } = useTranslation('settings')
  const systemPrompt = useSettingsStore((state) => state.systemPrompt)
  // Follows the text with a delay, so the count may lag behind what is typed. At 0, as for a
  // prompt without tokens, the estimate is left out.
  const tokens = useDebouncedTokens(systemPrompt)
  return (
    <Field
      label={t('general.systemPrompt')}
      description={
        <span className="flex gap-3">
          <span className="flex-1">{t('general.systemPromptDesc')}</span>
          {tokens > 0 && <span className="facts">~{formatTokens(tokens)} tokens</span>}
        </span>
      }
    >
      {(control) => (
        <Textarea
          {...control}
          minRows={4}
          value={systemPrompt}
          placeholder={t('general.systemPromptPlaceholder')}
          onChange={({ target }) =>
            useSettingsStore.getState().updateSettings({ systemPrompt: target.value })
          }
        />
      )}
    </Field>
  )
}
