import { useRef, useState } from 'react'
import type { DirEntry } from '#shared/services/file-operations.ts'
import { fileTab } from '../../stores/ssh/tabs.ts'
import { useSshStore } from '../../stores/ssh-store.ts'
import { useUIStore } from '../../stores/ui-store.ts'
import { stateOf } from './connections/machine-state.ts'
import { RemoteFile } from './RemoteFile.tsx'
import { RemoteFiles } from './RemoteFiles.tsx'
import { TabBar } from './TabBar.tsx'
import { SshTerminal, type TerminalHandle } from './terminal/SshTerminal.tsx'

/** Terminals and files in tabs, and beside them the files of the machine to which the open tab belongs. */
export function Workspace() {
  const openTabs = useSshStore((state) => state.openTabs)
  const activeTabId = useSshStore((state) => state.activeTabId)
  const isPageOpen = useUIStore((ui) => ui.sshPageOpen)
  const terminal = useRef<TerminalHandle>(null)
  return (
    <div className="machines-columns">
      <FileColumns />
      <section className="machines-main">
        <TabBar terminal={terminal} />
        {/* All tabs live on behind the one that shows: terminals go on printing, and files keep what was typed. */}
        {openTabs.map((tab) => {
          const isShown = tab.id === activeTabId
          return (
            <div
              key={tab.id}
              role="tabpanel"
              id={`panel-${tab.id}`}
              hidden={!isShown}
              className="machine-tab"
            >
              {tab.type === 'file' ? (
                <RemoteFile {...tab} />
              ) : (
                <SshTerminal
                  sessionId={tab.id}
                  isShown={isShown && isPageOpen}
                  handle={isShown ? terminal : undefined}
                />
              )}
            </div>
          )
        })}
      </section>
    </div>
  )
}

/** Each machine has a column of its own, so that its tree is as it was when the user comes back to it. */
function FileColumns() {
  const openTabs = useSshStore((state) => state.openTabs)
  const activeTabId = useSshStore((state) => state.activeTabId)
  const active = openTabs.find(({ id }) => id === activeTabId)?.connectionId
  const isOpen = useSshStore((state) => state.fileExplorerOpen)
  // The files wait for a terminal: two sign-ins at once would fail twice, and ask for the same things.
  const online = useSshStore(({ connections, sessions }) => {
    const connection = connections.find(({ id }) => id === active)
    return connection && stateOf(connection, Object.values(sessions), undefined) === 'online' && active
  })
  const [begun, setBegun] = useState<string[]>([])
  if (online && !begun.includes(online)) setBegun([...begun, online])
  const shown = begun.filter((id) => openTabs.some(({ connectionId }) => connectionId === id))
  return (
    <>
      {/* Keeps the place of the files until the machine has answered: coming later, they would push the terminal aside. */}
      {isOpen && active && !shown.includes(active) && <div className="machines-side" />}
      {shown.map((id) => (
        <aside key={id} hidden={!isOpen || id !== active} className="machines-side">
          <ServerFiles connectionId={id} />
        </aside>
      ))}
    </>
  )
}

/** All files of the server, opened first at the folder where its terminals begin. */
function ServerFiles({ connectionId }: { connectionId: string }) {
  const connection = useSshStore(({ connections }) => connections.find(({ id }) => id === connectionId))
  const openFile = ({ path }: DirEntry) => useSshStore.getState().openTab(fileTab(connectionId, path))
  return (
    <RemoteFiles
      connectionId={connectionId}
      root="/"
      start={connection?.defaultDirectory || '~'}
      onOpenFile={openFile}
    />
  )
}
