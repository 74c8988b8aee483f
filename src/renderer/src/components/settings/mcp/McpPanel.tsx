/*
 * Shows the list of MCP servers beside the configuration of the selected one. The servers and the
 * selection come from the store, and the open tab is passed down to the configuration panel
 * together with the function that changes it.
 */
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useMcpStore } from '../../../stores/mcp-store.ts'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { PanelHeading } from '../page/PanelHeading.tsx'
import { ServerConfigPanel } from './ServerConfigPanel.tsx'
import { ServerList } from './ServerList.tsx'
import type { OfferKind } from './ServerOffer.tsx'

export function McpPanel() {
  const { t } = useTranslation('settings', { keyPrefix: 'mcp' })
  const servers = useMcpStore((state) => state.servers)
  const selectedId = useMcpStore((state) => state.selectedServerId)
  /** The open tab below a server. Kept here, so that the same tab stays open when another server is chosen. */
  const [kind, setKind] = useState<OfferKind>('tools')
  // With no selection, or with the id of a server that is gone, the first server is shown. The
  // result is undefined only for an empty list, which leads to the empty state.
  const selected = servers.find(({ id }) => id === selectedId) ?? servers[0]

  // Runs once when the panel opens. The two requests start together; neither waits for the other.
  useEffect(() => {
    const { loadServers, refreshAllServers } = useMcpStore.getState()
    void loadServers()
    void refreshAllServers()
  }, [])

  return (
    <>
      <PanelHeading title={t('title')}>{t('subtitle')}</PanelHeading>
      <div className="config-columns">
        <ServerList servers={servers} selectedId={selected?.id} />
        {selected ? (
          <ServerConfigPanel key={selected.id} server={selected} kind={kind} onKindChange={setKind} />
        ) : (
          <EmptyState title={t('selectToConfig')} className="flex-1" />
        )}
      </div>
    </>
  )
}
