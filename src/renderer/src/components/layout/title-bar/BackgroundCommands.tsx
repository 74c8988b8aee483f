/*
 * Shows a chip with the number of running background commands, and a popover that lists them. The
 * agent store supplies the commands, filtered by the active conversation, and the whole component
 * disappears when there are none. Each row can open its command in the terminal details, which
 * also closes the popover, or ask the agent store to stop it.
 */
import { Square, SquareTerminal } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useShallow } from 'zustand/react/shallow'
import { type BackgroundProcess, findRunningCommands } from '../../../stores/agent/background-processes.ts'
import { useAgentStore } from '../../../stores/agent-store.ts'
import { useChatStore } from '../../../stores/chat-store.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import { openSession } from '../../session-list/open-session.ts'
import { Chip } from '../../ui/Badge.tsx'
import { Button } from '../../ui/Button.tsx'
import { Popover } from '../../ui/Popover.tsx'

/** The commands that an agent has left running: those of the conversation on screen, or without one, all. */
export function BackgroundCommands() {
  const { t } = useTranslation('layout')
  // Subscribed, so the list follows when the user changes to another conversation.
  const sessionId = useChatStore((state) => state.activeSessionId)
  // The lists are compared entry by entry, so a new array with the same processes causes no
  // further render.
  const commands = useAgentStore(
    useShallow(({ backgroundProcesses }) => findRunningCommands(backgroundProcesses, sessionId)),
  )
  const [isOpen, setOpen] = useState(false)
  // Once the last command has ended the list is closed, or the next command would open it again.
  if (!commands.length && isOpen) setOpen(false)
  // Has to stay below all hooks, as React needs the same hooks in the same order on every render.
  if (!commands.length) return null
  const title = t('topbar.backgroundCommandsTitle', { count: commands.length })
  return (
    <Popover
      label={title}
      open={isOpen}
      onOpenChange={setOpen}
      align="end"
      className="w-88"
      trigger={
        <Chip title={t('topbar.backgroundCommandsTooltip')}>
          <SquareTerminal aria-hidden />
          {t('topbar.backgroundCommandsCount', { count: commands.length })}
        </Chip>
      }
    >
      <h2 className="font-semibold">{title}</h2>
      <ul className="mt-2 max-h-64 space-y-3 overflow-y-auto">
        {commands.map((command) => (
          <CommandRow key={command.id} command={command} onOpen={() => setOpen(false)} />
        ))}
      </ul>
    </Popover>
  )
}

/**
 * `onOpen` is called after the terminal has been asked for, and closes the popover that holds the
 * row.
 */
interface CommandRowProps {
  command: BackgroundProcess
  onOpen(): void
}

/**
 * Stopping does not close the popover: the row goes once the store no longer counts the command as
 * running, and the other commands stay within reach.
 */
function CommandRow({ command: { id, command, cwd, sessionId }, onOpen }: CommandRowProps) {
  const { t } = useTranslation('layout')
  const open = () => {
    // The home page has no place for a terminal, so the command's conversation is opened first.
    if (sessionId) openSession(sessionId)
    // The details are told the process id, not the command's text, as the same command may run
    // twice.
    useUIStore.getState().openDetailPanel({ type: 'terminal', processId: id })
    onOpen()
  }
  return (
    <li>
      <code className="block truncate text-xs" title={command}>
        {command}
      </code>
      {cwd && (
        <p className="truncate text-xs text-ink-faint" title={cwd}>
          {cwd}
        </p>
      )}
      <div className="mt-1 flex gap-1">
        <Button size="sm" onClick={open}>
          {t('topbar.openSession')}
        </Button>
        <Button
          size="sm"
          variant="stop"
          icon={<Square className="fill-current" />}
          onClick={() => void useAgentStore.getState().stopBackgroundProcess(id)}
        >
          {t('topbar.stopCommand')}
        </Button>
      </div>
    </li>
  )
}
