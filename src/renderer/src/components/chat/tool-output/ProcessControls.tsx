/*
 * Draws the buttons and the input field for one background process, found by its `id`. Opening the
 * session works at any time, while interrupting, stopping and typing need `isRunning`. The buttons
 * act through the stores and keep no state here.
 */
import { Square } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useAgentStore } from '../../../stores/agent-store.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import { Button } from '../../ui/Button.tsx'
import { ProcessInput } from './ProcessInput.tsx'

/**
 * The control character that a terminal sends for Ctrl+C.
 */
const CTRL_C = '\u0003'

/** What the user can do with a command that runs in the background. */
export function ProcessControls({ id, isRunning }: { id: string; isRunning: boolean }) {
  const { t } = useTranslation('chat')
  // Taken once with `getState`, without a subscription: only actions are needed, and changes in
  // the store reach this component through `isRunning`.
  const { sendBackgroundProcessInput, stopBackgroundProcess } = useAgentStore.getState()
  return (
    <>
      <Button
        variant="ghost"
        size="sm"
        onClick={() => useUIStore.getState().openDetailPanel({ type: 'terminal', processId: id })}
      >
        {t('toolCall.openSession')}
      </Button>
      <Button
        variant="ghost"
        size="sm"
        disabled={!isRunning}
        onClick={() => void sendBackgroundProcessInput(id, CTRL_C, false)}
      >
        {t('toolCall.sendCtrlC')}
      </Button>
      <Button
        variant="stop"
        size="sm"
        icon={<Square aria-hidden />}
        disabled={!isRunning}
        onClick={() => void stopBackgroundProcess(id)}
      >
        {t('toolCall.stopProcess')}
      </Button>
      <ProcessInput
        id={id}
        isRunning={isRunning}
        hint={t('toolCall.inputPlaceholder')}
        button={{ variant: 'ghost', size: 'sm', children: t('toolCall.sendInput') }}
      />
    </>
  )
}
