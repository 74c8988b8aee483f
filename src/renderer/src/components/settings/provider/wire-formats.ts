import { useTranslation } from 'react-i18next'
import { ANTHROPIC } from '../../../base/api/anthropic.ts'
import { OPENAI } from '../../../base/api/openai-api.ts'
import type { ProviderType } from '../../../base/api/provider.ts'
import type { SelectOption } from '../../ui/Select.tsx'

/** Where requests go for as long as a provider of the user's own has no address. */
export const standardAddress = (type: ProviderType) => (type === 'anthropic' ? ANTHROPIC : OPENAI).address

/** The formats that a provider of the user's own may speak. */
export function useWireFormats(): SelectOption<ProviderType>[] {
  const { t } = useTranslation('settings')
  return [
    { value: 'openai-chat', label: t('provider.openaiChatCompat') },
    { value: 'openai-responses', label: t('provider.openaiResponses') },
    { value: 'anthropic', label: t('provider.anthropicMessages') },
  ]
}
