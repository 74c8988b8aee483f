/** What the buttons for terminals do. */
import { nanoid } from 'nanoid'
import { toast } from 'sonner'
import type { SshConnection } from '#shared/services/ssh.ts'
import { fileFailure } from '../../../locales/file-failure.ts'
import { texts } from '../../../locales/texts.ts'
import { isKeyTrusted } from '../../../stores/ssh/changed-keys.ts'
import { titleTerminal } from '../../../stores/ssh/tabs.ts'
import { useSshStore } from '../../../stores/ssh-store.ts'
import { isThere } from '../connections/machine-state.ts'

const store = useSshStore.getState

/** Shows every terminal of the connection, also those whose tabs were closed, or else begins one. */
export function openConnection(connectionId: string): void {
  const connection = store().connections.find(({ id }) => id === connectionId)
  if (!connection) return
  const terminals = Object.values(store().sessions).filter((session) => session.connectionId === connectionId)
  for (const { sessionId } of terminals) {
    if (!store().openTabs.some(({ id }) => id === sessionId)) addTab(connection, sessionId)
  }
  const there = terminals.filter((session) => isThere(session, connection))
  const first = there.find(({ status }) => status === 'connected') ?? there[0]
  if (!first) return void openTerminal(connection)
  store().setActiveTab(first.sessionId)
  if (first.status === 'error') void reconnect(first.sessionId)
}

export async function openTerminal(connection: SshConnection): Promise<void> {
  const sessionId = `ssh-${nanoid()}`
  const { activeTabId: before } = store()
  addTab(connection, sessionId)
  const failure = await connect({ sessionId, connectionId: connection.id })
  // A user who has closed the tab meanwhile needs no notice of the failure.
  if (!failure || !store().openTabs.some(({ id }) => id === sessionId)) return
  const isShown = store().activeTabId === sessionId
  store().closeTab(sessionId)
  // Leads back to the tab from which the terminal was opened, and not to one of some other machine.
  if (isShown && (!before || store().openTabs.some(({ id }) => id === before))) store().setActiveTab(before)
  toast.error(texts.t('connectionFailed', { ns: 'ssh' }), { description: failure })
}

/** Connects a terminal again in the same tab, below what was printed before. A failure is shown there too. */
export async function reconnect(sessionId: string): Promise<void> {
  const session = store().sessions[sessionId]
  if (session) await connect({ sessionId, connectionId: session.connectionId })
}

export function disconnectAll(connectionId: string): void {
  for (const session of Object.values(store().sessions)) {
    if (session.connectionId === connectionId) void store().disconnect(session.sessionId)
  }
}

function addTab({ id: connectionId, name }: SshConnection, sessionId: string): void {
  const title = titleTerminal(store().openTabs, name)
  store().openTab({ type: 'terminal', id: sessionId, connectionId, title })
}

/** Connects a terminal, and answers the reason if that fails. Once the user trusts a changed key, it tries again. */
async function connect(
  terminal: Parameters<ReturnType<typeof store>['connect']>[0],
): Promise<string | undefined> {
  const answer = await store().connect(terminal)
  if (answer.error === undefined) return undefined
  const isOpen = () => store().openTabs.some(({ id }) => id === terminal.sessionId)
  if (answer.code === 'HOST_KEY_CHANGED' && (await isKeyTrusted(terminal.connectionId)) && isOpen())
    return connect(terminal)
  return fileFailure(answer)
}
