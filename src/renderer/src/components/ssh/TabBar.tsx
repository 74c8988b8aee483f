/*
 * Draws the strip of open terminals and files, with buttons for the file column, a further
 * terminal, and search and clearing in the terminal on show. Tabs, their order and the active one
 * live in the store; clicks and arrow keys only change it there. The terminal itself is reached
 * through a ref that the parent passes in, and a file tab is closed by way of the open files.
 */
import {
  Eraser,
  FileText,
  LoaderCircle,
  PanelLeftClose,
  PanelLeftOpen,
  Plus,
  Search,
  Terminal,
  X,
} from 'lucide-react'
import { type KeyboardEvent, type RefObject, useEffect, useRef } from 'react'
import { useTranslation } from 'react-i18next'
import { withValue } from '../../locales/combine.ts'
import type { SshTab } from '../../stores/ssh/tabs.ts'
import { useSshStore } from '../../stores/ssh-store.ts'
import { keyOf } from '../preview/file-name.ts'
import { leaveFile, useOpenFiles } from '../preview/open-files.ts'
import { IconButton } from '../ui/Button.tsx'
import { openTerminal } from './terminal/open-terminal.ts'
import type { TerminalHandle } from './terminal/SshTerminal.tsx'

/**
 * The ref holds the handle of a terminal only while one is shown, so each call through it allows
 * for null.
 */
export function TabBar({ terminal }: { terminal: RefObject<TerminalHandle | null> }) {
  const { t } = useTranslation('ssh')
  const openTabs = useSshStore((state) => state.openTabs)
  const activeTabId = useSshStore((state) => state.activeTabId)
  const hasFiles = useSshStore((state) => state.fileExplorerOpen)
  const { toggleFileExplorer, setActiveTab } = useSshStore.getState()
  // Undefined while no tab is active; the terminal buttons are then left out, and the plus button
  // does nothing.
  const active = openTabs.find(({ id }) => id === activeTabId)

  // Opens a second terminal on the server of the active tab, be that a terminal or a file. The
  // connection is looked up at the click, and nothing happens if it has been deleted since.
  const openAnother = () => {
    const connection = useSshStore.getState().connections.find(({ id }) => id === active?.connectionId)
    if (connection) void openTerminal(connection)
  }
  // Only the active tab can be reached with the Tab key, so the arrow keys lead to the others, and
  // each step also activates the tab.
  const walk = (event: KeyboardEvent) => {
    const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key]
    const index = openTabs.findIndex(({ id }) => id === activeTabId)
    // Wraps around at both ends: with three tabs, right from index 2 gives 3 % 3 = 0, the first,
    // and left from index 0 gives -1, which `at` takes as the last. Other keys have no step and
    // keep their usual effect.
    const next = step && openTabs.at((index + step) % openTabs.length)
    if (!next) return
    event.preventDefault()
    setActiveTab(next.id)
    // The button is in the page already, and can take the focus from a script even while its
    // tabIndex is still -1.
    document.getElementById(`tab-${next.id}`)?.focus()
  }
  return (
    <div className="machine-sheets">
      <IconButton
        size="sm"
        label={t('fileExplorer.title')}
        icon={hasFiles ? <PanelLeftClose /> : <PanelLeftOpen />}
        aria-expanded={hasFiles}
        onClick={toggleFileExplorer}
      />
      <div role="tablist" aria-label={t('title')} className="strip" onKeyDown={walk}>
        {openTabs.map((tab) => (
          <Tab
            key={tab.id}
            tab={tab}
            isActive={tab.id === activeTabId}
            onEnter={() => terminal.current?.focus()}
          />
        ))}
      </div>
      <IconButton size="sm" label={t('terminal.newTab')} icon={<Plus />} onClick={openAnother} />
      <span className="flex-1" />
      {active?.type === 'terminal' && (
        <>
          <IconButton
            size="sm"
            label={t('terminal.search')}
            shortcut="Ctrl+Shift+F"
            icon={<Search />}
            onClick={() => terminal.current?.search()}
          />
          <IconButton
            size="sm"
            label={t('terminal.clear')}
            icon={<Eraser />}
            onClick={() => terminal.current?.clear()}
          />
        </>
      )}
    </div>
  )
}

/** `onEnter` is called for a click on the tab that is already shown: it moves the focus into the tab's terminal. */
function Tab({ tab, isActive, onEnter }: { tab: SshTab; isActive: boolean; onEnter(): void }) {
  const { t } = useTranslation('ssh')
  const element = useRef<HTMLDivElement>(null)
  useEffect(() => {
    // With "nearest" the strip moves only if the tab is not fully in view, for example one just
    // added past its edge.
    if (isActive) element.current?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }, [isActive])
  return (
    <div ref={element} className="sheet-tab" data-active={isActive || undefined}>
      <button
        type="button"
        role="tab"
        id={`tab-${tab.id}`}
        aria-selected={isActive}
        aria-controls={`panel-${tab.id}`}
        tabIndex={isActive ? 0 : -1}
        title={tab.type === 'file' ? tab.filePath : tab.title}
        onClick={() => (isActive ? onEnter() : useSshStore.getState().setActiveTab(tab.id))}
        // The middle button closes tabs everywhere.
        onAuxClick={({ button }) => button === 1 && closeTab(tab)}
      >
        {tab.type === 'file' ? <FileLabel {...tab} /> : <TerminalLabel {...tab} />}
      </button>
      <IconButton
        size="sm"
        label={withValue(t('terminal.closeTab'), tab.title)}
        icon={<X />}
        onClick={() => closeTab(tab)}
      />
    </div>
  )
}

function TerminalLabel({ id, title }: SshTab) {
  const { t } = useTranslation('ssh')
  // Undefined if the store has no session for this tab; the label then shows the plain icon
  // without a mark.
  const status = useSshStore(({ sessions }) => sessions[id]?.status)
  return (
    <>
      {status === 'connecting' ? (
        <LoaderCircle aria-hidden className="ui-spinner" />
      ) : (
        <Terminal aria-hidden />
      )}
      <span className="truncate">{title}</span>
      {status === 'connected' && <i role="img" aria-label={t('list.online')} data-tone="success" />}
      {status === 'error' && <i role="img" aria-label={t('terminal.errorMessage')} data-tone="danger" />}
    </>
  )
}

function FileLabel({ connectionId, filePath, title }: Extract<SshTab, { type: 'file' }>) {
  const { t } = useTranslation('layout')
  // Made from the same path and connection that closeTab gives to leaveFile.
  const key = keyOf({ filePath, sshConnectionId: connectionId })
  // Only the flag is selected, so other changes to the open files do not draw the label again.
  const isModified = useOpenFiles((files) => files[key]?.isModified)
  return (
    <>
      <FileText aria-hidden />
      <span className="truncate">{title}</span>
      {isModified && <i role="img" aria-label={t('preview.modified')} data-tone="warning" />}
    </>
  )
}

/**
 * A terminal tab goes at once. For a file the closing is handed to leaveFile, and the tab goes
 * only when that calls back.
 */
function closeTab(tab: SshTab): void {
  const close = () => useSshStore.getState().closeTab(tab.id)
  if (tab.type === 'terminal') close()
  else leaveFile({ filePath: tab.filePath, sshConnectionId: tab.connectionId }, close)
}
