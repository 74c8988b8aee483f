import { useTranslation } from 'react-i18next'
import type { ProviderType } from '../../../base/api/provider.ts'
import type { SelectOption } from '../../ui/Select.tsx'

/** The formats that a provider of the user's own may speak. */
export function useWireFormats(): SelectOption<ProviderType>[] {
  const { t } = useTranslation('settings')
  return [
    { value: 'openai-chat', label: t('provider.openaiChatCompat') },
    { value: 'openai-responses', label: t('provider.openaiResponses') },
    { value: 'anthropic', label: t('provider.anthropicMessages') },
  ]
}
