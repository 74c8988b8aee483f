import { Cable, Plus } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { McpServerConfig } from '#shared/services/mcp.ts'
import { useMcpStore } from '../../../stores/mcp-store.ts'
import { Button, IconButton } from '../../ui/Button.tsx'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { ListRow } from '../../ui/ListRow.tsx'
import { SearchInput } from '../../ui/SearchInput.tsx'
import { walkRows } from '../page/walk-rows.ts'
import { AddServerDialog } from './AddServerDialog.tsx'
import { StatusMark } from './StatusMark.tsx'

interface ServerListProps {
  servers: McpServerConfig[]
  selectedId: string | undefined
}

/** The search hides rows, never the server that is being configured. */
export function ServerList({ servers, selectedId }: ServerListProps) {
  const { t } = useTranslation('settings', { keyPrefix: 'mcp' })
  const [search, setSearch] = useState('')
  const [isAdding, setAdding] = useState(false)
  const sought = search.trim() ? search.toLowerCase() : ''
  const found = servers.filter(({ name, transport, description = '' }) =>
    [name, transport, description].some((text) => text.toLowerCase().includes(sought)),
  )
  const groups = [
    { heading: t('enabled'), rows: found.filter(({ enabled }) => enabled) },
    { heading: t('disabled'), rows: found.filter(({ enabled }) => !enabled) },
  ].filter(({ rows }) => rows.length > 0)
  const reachable = found.find(({ id }) => id === selectedId) ?? groups[0]?.rows[0]

  return (
    <div className="config-list">
      <div className="flex gap-1 pt-3 pr-2 pb-1">
        <SearchInput label={t('searchServers')} value={search} onValueChange={setSearch} />
        <IconButton label={t('addServerTitle')} icon={<Plus />} onClick={() => setAdding(true)} />
      </div>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys are those of the buttons in it */}
      <div className="min-h-0 flex-1 overflow-y-auto pr-2 pb-3" onKeyDown={walkRows}>
        {groups.map(({ heading, rows }) => (
          <section key={heading} aria-label={heading}>
            <h3>{heading}</h3>
            {rows.map((server) => (
              <ListRow
                key={server.id}
                icon={<Cable aria-hidden />}
                title={server.name}
                isCurrent={server.id === selectedId}
                isOff={!server.enabled}
                end={server.enabled && <StatusMark id={server.id} />}
                tabIndex={server === reachable ? 0 : -1}
                onChoose={() => useMcpStore.getState().setSelectedServer(server.id)}
              />
            ))}
          </section>
        ))}
        {!found.length && (
          <EmptyState
            icon={<Cable aria-hidden />}
            title={t('noServers')}
            action={<Button onClick={() => setAdding(true)}>{t('addServer')}</Button>}
            className="px-2!"
          />
        )}
      </div>
      <AddServerDialog open={isAdding} onOpenChange={setAdding} />
    </div>
  )
}
