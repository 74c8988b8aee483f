/*
 * Builds the commands for the conversation on screen. Its id and pin state are taken when the list
 * is built, so a command acts on that conversation even if another is on screen by the time it
 * runs.
 */
import { Download, Pin, PinOff, Trash2 } from 'lucide-react'
import { toast } from 'sonner'
import { copyConversation } from '../../lib/session-export/export-session.ts'
import { useChatStore } from '../../stores/chat-store.ts'
import { sessionOnScreen } from '../layout/session-on-screen.ts'
import { deleteSession } from '../session-list/delete-session.ts'
import type { Command } from './command.ts'
import { paletteText } from './palette-text.ts'

/** What can be done with the conversation on screen. */
export function sessionCommands(): Command[] {
  const { sessions, togglePinSession } = useChatStore.getState()
  const session = sessionOnScreen()
  if (!session) return []
  const { id, pinned } = session
  const commands: Command[] = [
    {
      label: paletteText('exportCurrentChat'),
      icon: Download,
      keys: 'Ctrl+Shift+E',
      async run() {
        if (await copyConversation(id)) toast.success(paletteText('copiedConversation'))
      },
    },
    {
      label: paletteText(pinned ? 'unpinSession' : 'pinSession'),
      icon: pinned ? PinOff : Pin,
      run: () => togglePinSession(id),
    },
  ]
  // The only conversation can't be deleted from here: with one session the command is absent, with
  // two it is there.
  if (sessions.length > 1) {
    commands.push({
      label: paletteText('deleteCurrentSession'),
      icon: Trash2,
      isDestructive: true,
      // `void` drops the promise: nothing here waits for the deletion.
      run: () => void deleteSession(id),
    })
  }
  return commands
}
