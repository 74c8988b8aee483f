import { AppWindow, Unplug } from 'lucide-react'
import { useEffect, useState } from 'react'
import { createPortal } from 'react-dom'
import { useTranslation } from 'react-i18next'
import type { ChannelStatus } from '#shared/channel/client.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { Button } from '../ui/Button.tsx'
import { EmptyState } from '../ui/EmptyState.tsx'

/** A host that restarts, or a machine that wakes up, is back before this. */
const PATIENCE_MS = 2500

/** Covers the window, and whatever dialog is open in it, while nothing there could work. */
export function ConnectionNotice() {
  const { t } = useTranslation('notices')
  const status = useSettledStatus()
  if (status === 'open') return null
  const isReplaced = status === 'replaced'
  const title = isReplaced ? t('connection.replaced') : t('connection.lost')
  return createPortal(
    <dialog
      ref={showModal}
      closedby="none"
      aria-label={title}
      className="pointer-events-auto flex size-full max-h-none max-w-none items-center justify-center bg-canvas text-ink outline-none"
    >
      {isReplaced ? (
        <EmptyState
          icon={<AppWindow aria-hidden />}
          title={title}
          description={t('connection.replacedDescription')}
          action={<Button onClick={() => location.reload()}>{t('connection.useHere')}</Button>}
        />
      ) : (
        <EmptyState
          icon={<Unplug aria-hidden />}
          title={title}
          description={t('connection.lostDescription')}
        />
      )}
    </dialog>,
    document.body,
  )
}

/** The browser then keeps keys and clicks from all else, and gives the focus back when it closes. */
function showModal(dialog: HTMLDialogElement | null) {
  dialog?.showModal()
  return () => dialog?.close()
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
