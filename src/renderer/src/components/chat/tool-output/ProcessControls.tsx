import { Square } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useAgentStore } from '../../../stores/agent-store.ts'
import { useUIStore } from '../../../stores/ui-store.ts'
import { Button } from '../../ui/Button.tsx'
import { Input } from '../../ui/Input.tsx'
import { isSubmitKey } from '../../ui/typing-keys.ts'

const CTRL_C = '\u0003'

/** What the user can do with a command that runs in the background. */
export function ProcessControls({ id, isRunning }: { id: string; isRunning: boolean }) {
  const { t } = useTranslation('chat')
  const [input, setInput] = useState('')
  const { sendBackgroundProcessInput, stopBackgroundProcess } = useAgentStore.getState()
  const send = () => {
    if (!isRunning || !input) return
    setInput('')
    void sendBackgroundProcessInput(id, input)
  }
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
      <Input
        aria-label={t('toolCall.inputPlaceholder')}
        placeholder={t('toolCall.inputPlaceholder')}
        disabled={!isRunning}
        value={input}
        onChange={(event) => setInput(event.target.value)}
        onKeyDown={(event) => {
          if (!isSubmitKey(event)) return
          event.preventDefault()
          send()
        }}
      />
      <Button variant="ghost" size="sm" disabled={!isRunning || !input} onClick={send}>
        {t('toolCall.sendInput')}
      </Button>
    </>
  )
}
