/*
 * Draws the connection status of a server as a coloured dot with a translated tooltip; one status
 * word picks both the class and the text.
 */
import { useTranslation } from 'react-i18next'
import { useMcpStore } from '../../../stores/mcp-store.ts'

const DOTS = {
  connected: 'config-dot',
  error: 'config-dot bg-danger',
  connecting: 'ui-live text-warning',
  disconnected: 'config-dot bg-control',
}

/** A dot, with the word for it where `isNamed`. */
export function StatusMark({ id, isNamed }: { id: string; isNamed?: boolean }) {
  const { t } = useTranslation('settings', { keyPrefix: 'mcp.status' })
  // A server without an entry in the store counts as disconnected.
  const status = useMcpStore((state) => state.serverStatuses[id] ?? 'disconnected')
  return (
    <span className="flex items-center gap-1.5 text-xs text-ink-soft" title={t(status)}>
      <i className={DOTS[status]} />
      {isNamed && t(status)}
    </span>
  )
}
