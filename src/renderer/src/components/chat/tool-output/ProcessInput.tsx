import { useKeptState } from '../../../hooks/use-kept-state.ts'
import { useAgentStore } from '../../../stores/agent-store.ts'
import { Button, type ButtonProps } from '../../ui/Button.tsx'
import { Input } from '../../ui/Input.tsx'
import { isSubmitKey } from '../../ui/typing-keys.ts'

interface ProcessInputProps {
  id: string
  isRunning: boolean
  hint: string
  /** How the button that sends looks. */
  button: ButtonProps
}

/** What is typed here goes to the command as it stands, blanks included. */
export function ProcessInput({ id, isRunning, hint, button }: ProcessInputProps) {
  const [input, setInput] = useKeptState(`input ${id}`, '')
  const send = () => {
    if (!isRunning || !input) return
    setInput('')
    void useAgentStore.getState().sendBackgroundProcessInput(id, input)
  }
  return (
    <span className="process-input">
      <Input
        aria-label={hint}
        placeholder={hint}
        disabled={!isRunning}
        value={input}
        onChange={(event) => setInput(event.target.value)}
        onKeyDown={(event) => {
          // Clears the screen of every shell, and is not meant for the conversation here.
          if (event.ctrlKey && event.key === 'l') event.preventDefault()
          if (!isSubmitKey(event)) return
          event.preventDefault()
          send()
        }}
      />
      <Button {...button} disabled={!isRunning || !input} onClick={send} />
    </span>
  )
}
