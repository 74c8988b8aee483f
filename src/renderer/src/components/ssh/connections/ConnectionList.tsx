/*
 * Shows the page of saved SSH connections: groups at the side, the rows of the chosen group in the
 * middle, and the two dialogs for editing. Groups and connections come from the SSH store, while
 * this component holds only which group is chosen and what is being edited. The side list, the
 * header buttons and the rows report a click by setting that state, and the dialogs open from it
 * and clear it through their close callbacks. Mounting starts the first load; the refresh button
 * reads everything again.
 */
import { FolderPlus, Plus, RefreshCw, Server } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { SshConnection, SshGroup } from '#shared/services/ssh.ts'
import { loadServers, useSshStore } from '../../../stores/ssh-store.ts'
import { Button, IconButton } from '../../ui/Button.tsx'
import { EmptyState } from '../../ui/EmptyState.tsx'
import { ConnectionForm } from './ConnectionForm.tsx'
import { ConnectionRow } from './ConnectionRow.tsx'
import { GroupDialog } from './GroupDialog.tsx'
import { GroupList } from './GroupList.tsx'

/** What is being edited; null for something new. */
interface Editing<Item> {
  /**
   * Wrapped in an object so that three cases stay apart: undefined for a closed dialog, an item of
   * null for an open dialog with something new, and an item for an existing one.
   */
  item: Item | null
}

export function ConnectionList() {
  const { t } = useTranslation('ssh')
  const groups = useSshStore((state) => state.groups)
  const connections = useSshStore((state) => state.connections)
  const isLoaded = useSshStore((state) => state._loaded)
  // Only the id is kept, so a renamed group shows its new name from the store at once.
  const [chosen, setChosen] = useState<string | null>(null)
  const [connection, setConnection] = useState<Editing<SshConnection>>()
  // Each opening must set a new wrapper object, even for the same group, because GroupDialog
  // compares the object itself to know when to fill in its name again.
  const [group, setGroup] = useState<Editing<SshGroup>>()
  const { isRefreshing, refresh } = useRefresh()

  // An id whose group has gone finds nothing, and the page falls back to all connections. That is
  // why the children get the id of the found group and not the raw choice.
  const chosenGroup = groups.find(({ id }) => id === chosen)
  const shown = chosenGroup ? connections.filter(({ groupId }) => groupId === chosenGroup.id) : connections
  return (
    <div className="machines-columns">
      <GroupList
        chosen={chosenGroup?.id ?? null}
        onChoose={setChosen}
        onRename={(item) => setGroup({ item })}
      />
      <section className="machines-main">
        <header className="machine-head">
          <h2>
            <span className="truncate">{chosenGroup?.name ?? t('list.allConnections')}</span>
            {shown.length > 0 && <small>{shown.length}</small>}
          </h2>
          <IconButton
            label={t('list.refresh')}
            icon={<RefreshCw className={isRefreshing ? 'ui-spinner' : undefined} />}
            onClick={refresh}
          />
          <Button variant="ghost" icon={<FolderPlus aria-hidden />} onClick={() => setGroup({ item: null })}>
            {t('list.addGroup')}
          </Button>
          <Button
            // Without any connection in the list, the button in the middle of the page is the primary one.
            variant={shown.length ? 'primary' : 'ghost'}
            icon={<Plus aria-hidden />}
            onClick={() => setConnection({ item: null })}
          >
            {t('list.addServer')}
          </Button>
        </header>
        {shown.length > 0 && (
          <ul className="machine-rows">
            {shown.map((item) => (
              <ConnectionRow key={item.id} connection={item} onEdit={() => setConnection({ item })} />
            ))}
          </ul>
        )}
        {/* As long as the list is being read, "none yet" would be a lie. */}
        {isLoaded && !shown.length && (
          <EmptyState
            className="machine-none"
            icon={<Server aria-hidden />}
            title={t('noConnections')}
            description={t('noConnectionsDesc')}
            action={
              <Button
                variant="primary"
                icon={<Plus aria-hidden />}
                onClick={() => setConnection({ item: null })}
              >
                {t('newConnection')}
              </Button>
            }
          />
        )}
      </section>
      <ConnectionForm
        editing={connection}
        group={chosenGroup?.id ?? null}
        onClose={() => setConnection(undefined)}
      />
      <GroupDialog editing={group} onClose={() => setGroup(undefined)} />
    </div>
  )
}

/**
 * The busy flag covers only refreshes that the user asks for; the load on mounting does not turn
 * the icon.
 */
function useRefresh() {
  const [isRefreshing, setRefreshing] = useState(false)
  const refresh = async () => {
    setRefreshing(true)
    await useSshStore.getState().loadAll()
    setRefreshing(false)
  }
  // The void makes the effect return undefined, since React would take a returned value for a
  // cleanup function. The empty list runs it once per mounting.
  useEffect(() => void loadServers(), [])
  return { isRefreshing, refresh: () => void refresh() }
}
