/** What the user hears of a conversation that is being summed up. */
import { toast } from 'sonner'
import type { enNotices } from '../../../locales/en/notices.ts'
import { texts } from '../../../locales/texts.ts'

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
