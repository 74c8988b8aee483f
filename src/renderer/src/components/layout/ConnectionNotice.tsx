import { AppWindow, Unplug } from 'lucide-react'
import { useEffect, useState } from 'react'
import { createPortal } from 'react-dom'
import { useTranslation } from 'react-i18next'
import type { ChannelStatus } from '#shared/channel/client.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { Button } from '../ui/Button.tsx'
import { EmptyState } from '../ui/EmptyState.tsx'

/** How long a lost connection goes unmentioned: a host that restarts, or a machine that wakes up, is back before this. */
const PATIENCE_MS = 2500

/** Covers the window, and whatever dialog is open in it, while nothing there could work. */
export function ConnectionNotice() {
  const status = useSettledStatus()
  const work = status === 'occupied' ? ipcClient.getWorkElsewhere() : undefined
  // While another window has the host, this one can't read the settings, and uses the language of that window.
  const { t } = useTranslation('notices', { lng: work?.language })
  if (status === 'open') return null
  const isElsewhere = status === 'replaced' || work
  const title = isElsewhere ? t('connection.replaced') : t('connection.lost')
  const description = work
    ? t('connection.occupiedDescription', { work: work.names })
    : t(isElsewhere ? 'connection.replacedDescription' : 'connection.lostDescription')
  return createPortal(
    <dialog
      ref={showModal}
      closedby="none"
      lang={work?.language}
      aria-label={title}
      aria-description={description}
      className="pointer-events-auto flex size-full max-h-none max-w-none items-center justify-center bg-canvas text-ink outline-none"
    >
      {isElsewhere ? (
        <EmptyState
          icon={<AppWindow aria-hidden />}
          title={title}
          description={description}
          action={
            <Button onClick={work ? ipcClient.takeOver : () => location.reload()}>
              {work ? t('connection.useHereAnyway') : t('connection.useHere')}
            </Button>
          }
        />
      ) : (
        <EmptyState icon={<Unplug aria-hidden />} title={title} description={description} />
      )}
    </dialog>,
    document.body,
  )
}

/** A modal dialog keeps keys and clicks from everything behind it, and gives the focus back when it closes. */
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
