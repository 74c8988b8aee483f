/*
 * Shows the configured servers in a searchable list and opens a dialog for adding one. The list
 * and the selected id come in as props, while a choice goes to the store, so this component keeps
 * no selection of its own. Its one piece of local state is whether the dialog is open.
 */
import { Cable } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { McpServerConfig } from '#shared/services/mcp.ts'
import { useMcpStore } from '../../../stores/mcp-store.ts'
import { Button } from '../../ui/Button.tsx'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { ConfigList } from '../page/ConfigList.tsx'
import { AddServerDialog } from './AddServerDialog.tsx'
import { StatusMark } from './StatusMark.tsx'
import { shownDescription } from './shown-description.ts'

interface ServerListProps {
  servers: McpServerConfig[]
  selectedId: string | undefined
}

export function ServerList({ servers, selectedId }: ServerListProps) {
  const { t } = useTranslation('settings', { keyPrefix: 'mcp' })
  // Shared by the add action of the list, the button shown when there are no servers, and the
  // dialog, which closes itself through the same setter.
  const [isAdding, setAdding] = useState(false)
  // The search gets the description both as stored and as shown, since the two differ for the
  // server whose description is translated. Either wording then finds it.
  return (
    <>
      <ConfigList
        entries={servers}
        selectedId={selectedId}
        onSelect={(id) => useMcpStore.getState().setSelectedServer(id)}
        onAdd={() => setAdding(true)}
        texts={{
          search: t('searchServers'),
          add: t('addServerTitle'),
          enabled: t('enabled'),
          disabled: t('disabled'),
        }}
        searchedTexts={({ transport, description }) => [
          transport,
          description ?? '',
          shownDescription(description),
        ]}
        icon={() => <Cable aria-hidden />}
        state={({ id }) => <StatusMark id={id} />}
        empty={
          <EmptyState
            icon={<Cable aria-hidden />}
            title={t('noServers')}
            action={<Button onClick={() => setAdding(true)}>{t('addServer')}</Button>}
            className="px-2!"
          />
        }
      />
      <AddServerDialog open={isAdding} onOpenChange={setAdding} />
    </>
  )
}
