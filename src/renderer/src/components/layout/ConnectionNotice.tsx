import { AppWindow, Unplug } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { ChannelStatus } from '#shared/channel/client.ts'
import { ipcClient } from '../../lib/ipc/ipc-client.ts'
import { Button } from '../ui/Button.tsx'
import { EmptyState } from '../ui/EmptyState.tsx'

/** A host that restarts, or a machine that wakes up, is back before this. */
const PATIENCE_MS = 2500

/** Covers the window while nothing in it could work. */
export function ConnectionNotice() {
  const { t } = useTranslation('dialogs')
  const status = useSettledStatus()
  if (status === 'open') return null
  return (
    <div role="alert" className="fixed inset-0 z-50 flex items-center justify-center bg-canvas">
      {status === 'replaced' ? (
        <EmptyState
          icon={<AppWindow aria-hidden />}
          title={t('connection.replaced')}
          description={t('connection.replacedDescription')}
          action={<Button onClick={() => location.reload()}>{t('connection.useHere')}</Button>}
        />
      ) : (
        <EmptyState
          icon={<Unplug aria-hidden />}
          title={t('connection.lost')}
          description={t('connection.lostDescription')}
        />
      )}
    </div>
  )
}

function useSettledStatus(): ChannelStatus {
  const [settled, setSettled] = useState<ChannelStatus>('open')
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout>
    const stop = ipcClient.onStatus((status) => {
      clearTimeout(timer)
      if (status === 'connecting') timer = setTimeout(() => setSettled(status), PATIENCE_MS)
      else setSettled(status)
    })
    return () => {
      clearTimeout(timer)
      stop()
    }
  }, [])
  return settled
}
