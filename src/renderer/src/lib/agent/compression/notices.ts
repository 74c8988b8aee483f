/** What the user hears of a conversation that is being summed up. */
import { toast } from 'sonner'
import type { ProviderConfig } from '../../../base/api/provider.ts'
import type { enNotices } from '../../../locales/en/notices.ts'
import { texts } from '../../../locales/texts.ts'
import { explainFailure } from '../explain-failure.ts'

export const compressionText = (
  key: keyof typeof enNotices.compression,
  values?: Record<string, number>,
): string => texts.t(`compression.${key}`, { ns: 'notices', ...values })

export function tellCompressed({
  originalCount,
  newCount,
}: {
  originalCount: number
  newCount: number
}): void {
  const description = compressionText('doneDescription', { from: originalCount, to: newCount })
  toast.success(compressionText('done'), { description })
}

/** Tells the user that the conversation could not be summed up. The work goes on, with less and less room. */
export function tellNotCompressed(error: Error, config: ProviderConfig): void {
  toast.warning(compressionText('notDone'), { description: explainFailure(error, config) })
}
