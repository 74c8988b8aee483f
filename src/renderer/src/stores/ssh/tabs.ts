/** The tabs of the page for servers: terminals, and files that are edited there. */
export type SshTab = TerminalTab | FileTab

interface TerminalTab {
  type: 'terminal'
  /** The id of its session. */
  id: string
  connectionId: string
  title: string
}

interface FileTab {
  type: 'file'
  id: string
  connectionId: string
  title: string
  filePath: string
}

export interface SshTabs {
  openTabs: SshTab[]
  /** Null while the list of connections shows. */
  activeTabId: string | null
}

/** A tab that is open already is only shown. */
export function openTab({ openTabs }: SshTabs, tab: SshTab): SshTabs {
  const isOpen = openTabs.some(({ id }) => id === tab.id)
  return { openTabs: isOpen ? openTabs : [...openTabs, tab], activeTabId: tab.id }
}

export function fileTab(connectionId: string, filePath: string): FileTab {
  const title = filePath.slice(filePath.lastIndexOf('/') + 1)
  return { type: 'file', id: `file-${connectionId}-${filePath}`, connectionId, title, filePath }
}

/** `move` answers the new path of a file that has one. */
export function moveFiles(
  { openTabs, activeTabId }: SshTabs,
  connectionId: string,
  move: (path: string) => string | undefined,
): SshTabs {
  const moved = openTabs.map((tab) => {
    const path = tab.type === 'file' && tab.connectionId === connectionId ? move(tab.filePath) : undefined
    return path === undefined ? tab : fileTab(connectionId, path)
  })
  const active = openTabs.findIndex(({ id }) => id === activeTabId)
  // A tab may still be open for a file that had the new path before and is gone.
  const isFirst = ({ id }: SshTab, place: number) => moved.findIndex((tab) => tab.id === id) === place
  return { openTabs: moved.filter(isFirst), activeTabId: moved[active]?.id ?? null }
}

/** When the active tab is closed, the one behind it becomes active, or else the one before. */
export function closeTab({ openTabs, activeTabId }: SshTabs, closed: string): SshTabs {
  const index = openTabs.findIndex(({ id }) => id === closed)
  const left = openTabs.filter(({ id }) => id !== closed)
  if (activeTabId !== closed) return { openTabs: left, activeTabId }
  return { openTabs: left, activeTabId: (left[index] ?? left.at(-1))?.id ?? null }
}

/** "srv", "srv (2)": the first that no other terminal has. */
export function titleTerminal(openTabs: SshTab[], name: string): string {
  const isTaken = (title: string) => openTabs.some((tab) => tab.type === 'terminal' && tab.title === title)
  let title = name
  for (let number = 2; isTaken(title); number++) title = `${name} (${number})`
  return title
}
