/*
 * Connects, disconnects and refreshes one server, and shows its state and last error. The status
 * and error come from the MCP store; only the waiting for an action started here is local. Every
 * action runs through `during`, which marks the wait and turns a thrown error into a toast. A
 * failed connection takes another path: it is returned as a reason and explained in a notice of
 * its own.
 */
import { Play, RotateCw, Square } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { toast } from 'sonner'
import { errorMessage } from '#shared/error-message.ts'
import type { McpServerConfig } from '#shared/services/mcp.ts'
import { useMcpStore } from '../../../stores/mcp-store.ts'
import { Button } from '../../ui/Button.tsx'
import { ToneBox } from '../../ui/ToneBox.tsx'
import { serverEdits } from './edits.ts'
import { explainServerFailure } from './explain-server-failure.ts'
import { StatusMark } from './StatusMark.tsx'

export function ConnectionRow({ server: { id, name } }: { server: McpServerConfig }) {
  const { t } = useTranslation('settings', { keyPrefix: 'mcp' })
  const status = useMcpStore((state) => state.serverStatuses[id])
  const error = useMcpStore((state) => state.serverErrors[id])
  const [isWaiting, setWaiting] = useState(false)

  // The flag is cleared in `finally`, so the buttons become usable again after a failure too. One
  // flag serves all actions, which is why the refresh button is also busy during a disconnect.
  const during = async (work: () => Promise<void>) => {
    setWaiting(true)
    try {
      await work()
    } catch (failure) {
      toast.error(errorMessage(failure))
    } finally {
      setWaiting(false)
    }
  }
  const connect = async () => {
    // Edits are stored with a delay, and the server must be connected with the last ones.
    await serverEdits.save(id)
    // A reason means that connecting failed; without one the server is connected.
    const reason = await useMcpStore.getState().connectServer(id)
    // Each server has one notice: a new result replaces the last one, which may be outdated.
    const toastId = `mcp-${id}`
    // The success below passes `description: undefined` on purpose: a toast updated under the same
    // id would otherwise keep the description of the failure before it.
    if (reason) {
      const { sentence, details } = explainServerFailure(reason)
      // The toast has room for one text, so the details stand in only when there is no sentence.
      // The box below the buttons shows both.
      toast.error(t('connectionFailed'), { id: toastId, description: sentence ?? details })
    } else toast.success(t('connectedTo', { name }), { id: toastId, description: undefined })
  }
  const disconnect = async () => {
    await useMcpStore.getState().disconnectServer(id)
    toast.success(t('disconnectedFrom', { name }))
  }
  const refresh = async () => {
    await useMcpStore.getState().refreshCapabilities(id)
    toast.success(t('refreshed'))
  }

  // Decides what the main button does: with any other status, including none at all, it connects.
  const isConnected = status === 'connected'
  // Covers a wait started here as well as a connection begun elsewhere. While connected it is
  // false even when `isWaiting` is true, so a running refresh doesn't label the button
  // "connecting".
  const isConnecting = !isConnected && (isWaiting || status === 'connecting')
  return (
    <div className="border-t border-line pt-4">
      <div className="flex flex-wrap items-center gap-2">
        {/* One button connects and disconnects, so that it keeps the focus. */}
        <Button
          variant={isConnected ? 'secondary' : 'primary'}
          icon={isConnected ? <Square aria-hidden /> : <Play aria-hidden />}
          busy={isConnecting}
          onClick={() => void during(isConnected ? disconnect : connect)}
        >
          {t(isConnected ? 'disconnect' : isConnecting ? 'connecting' : 'connect')}
        </Button>
        {isConnected && (
          <Button icon={<RotateCw aria-hidden />} busy={isWaiting} onClick={() => void during(refresh)}>
            {t('refresh')}
          </Button>
        )}
        <span className="ml-auto pr-2">
          <StatusMark id={id} isNamed />
        </span>
      </div>
      {error && <FailureBox {...explainServerFailure(error)} />}
    </div>
  )
}

/**
 * Shows the sentence, the details or both, depending on what the explanation holds. Long details
 * scroll inside the box and keep their line breaks.
 */
function FailureBox({ sentence, details }: ReturnType<typeof explainServerFailure>) {
  return (
    <ToneBox tone="danger" className="mt-3">
      {sentence}
      {details && (
        <pre className="max-h-60 overflow-y-auto text-xs wrap-anywhere whitespace-pre-wrap">{details}</pre>
      )}
    </ToneBox>
  )
}
