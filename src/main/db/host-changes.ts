/**
 * How the host's own services change conversations, for example for a bot. The page holds them as well, so it is told
 * once a change is stored. What the page itself asks for goes through `DbService`, which tells nobody.
 */
import type { SessionChange } from '#shared/services/db.ts'
import type { Host } from '../host.ts'
import { storeChange } from './changes.ts'
import * as messages from './messages.ts'
import * as sessions from './sessions.ts'

export function openConversations({ channel }: Pick<Host, 'channel'>) {
  /** Each operation settles when its change is on disk, and fails when it is not. */
  const telling =
    <Args>(change: SessionChange['change'], write: (args: Args) => void, idOf: (args: Args) => string) =>
    async (args: Args): Promise<void> => {
      await storeChange(() => write(args))
      channel.emit('DbService.sessionChanged', { id: idOf(args), change })
    }

  return {
    createSession: telling('row', sessions.createSession, ({ id }) => id),
    updateSession: telling('row', sessions.updateSession, ({ id }) => id),
    deleteSession: telling('gone', sessions.deleteSession, (id) => id),
    /** While the conversation is being answered, the page shows the new message behind the answer. */
    addMessage: telling('messages', messages.addMessage, ({ sessionId }) => sessionId),
    updateMessages: telling('messages', updateMessages, ({ sessionId }) => sessionId),
    replaceMessages: telling('messages', messages.replaceMessages, ({ sessionId }) => sessionId),
    clearMessages: telling('messages', messages.clearMessages, (sessionId) => sessionId),
    removeMessages: telling('messages', messages.removeMessages, ({ sessionId }) => sessionId),
  }
}

function updateMessages({
  changes,
}: {
  sessionId: string
  changes: Parameters<typeof messages.updateMessage>[0][]
}) {
  for (const change of changes) messages.updateMessage(change)
}
