/*
 * Lists the commands that run in the background, each on a card with its folder, if known, and two
 * buttons: one opens the command in the detail panel, the other stops it. With no command running
 * it draws nothing, not even a heading.
 */
import { Square, SquareTerminal, Wrench } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useAgentStore } from '../../../stores/agent-store.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import { Button } from '../../ui/Button.tsx'
import { useRunningCommands } from '../session-state.ts'
import { Fact } from './Fact.tsx'

/**
 * The id of a command ties the parts together: it is the key of the card, the processId that the
 * detail panel looks up, and the argument for stopping. The buttons reach the stores through
 * getState() at the click, so they add no subscription that would redraw the list.
 */
export function RunningCommands() {
  const { t } = useTranslation('tavrin')
  const commands = useRunningCommands()
  if (!commands.length) return null
  return (
    <>
      <Fact icon={<Wrench />}>{t('context.runningCommands', { count: commands.length })}</Fact>
      {commands.map(({ id, command, cwd }) => (
        <div key={id} className="workspace-card">
          <code>{command}</code>
          {cwd && <code className="text-ink-faint">{cwd}</code>}
          <div className="mt-1.5 flex gap-2">
            <Button
              size="sm"
              icon={<SquareTerminal />}
              onClick={() => useUIStore.getState().openDetailPanel({ type: 'terminal', processId: id })}
            >
              {t('context.openSession')}
            </Button>
            <Button
              size="sm"
              variant="stop"
              icon={<Square />}
              onClick={() => void useAgentStore.getState().stopBackgroundProcess(id)}
            >
              {t('context.stopCommand')}
            </Button>
          </div>
        </div>
      ))}
    </>
  )
}
