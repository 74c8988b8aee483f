import { useTranslation } from 'react-i18next'
import type { BackgroundProcess } from '../../../stores/agent/background-processes.ts'
import { Badge } from '../../ui/Badge.tsx'

/** How a command stands, in one word: that it runs, that it was stopped, or how it has ended. */
export function CommandState({ status, exitCode }: Partial<Pick<BackgroundProcess, 'status' | 'exitCode'>>) {
  const { t } = useTranslation('chat')
  if (exitCode !== undefined) {
    return <Badge tone={exitCode ? 'danger' : 'success'}>{t('toolCall.exitCode', { code: exitCode })}</Badge>
  }
  if (!status || status === 'exited') return null
  const isRunning = status === 'running'
  return (
    <Badge tone={isRunning ? 'info' : undefined} live={isRunning}>
      {t(`toolCall.processStatus.${status}`)}
    </Badge>
  )
}
