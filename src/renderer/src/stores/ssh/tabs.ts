/** The tabs of the page for servers: terminals, and files that are edited there. */
export type SshTab = TerminalTab | FileTab

interface TerminalTab {
  type: 'terminal'
  /** That of its session. */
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
  /** None: the list of connections shows. */
  activeTabId: string | null
}

/** One that is open already is only shown. */
export function openTab({ openTabs }: SshTabs, tab: SshTab): SshTabs {
  const isOpen = openTabs.some(({ id }) => id === tab.id)
  return { openTabs: isOpen ? openTabs : [...openTabs, tab], activeTabId: tab.id }
}

/** The one behind it takes its place, or else the one before. */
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
