import type { KeyboardEvent } from 'react'
import { useKeptState } from '../../../hooks/use-kept-state.ts'
import { useAgentStore } from '../../../stores/agent-store.ts'
import { Button, type ButtonProps } from '../../ui/Button.tsx'
import { isMac } from '../../ui/command-key.ts'
import { Input } from '../../ui/Input.tsx'
import { isSubmitKey } from '../../ui/typing-keys.ts'

interface ProcessInputProps {
  id: string
  isRunning: boolean
  hint: string
  /** How the button that sends looks. */
  button: ButtonProps
}

const CTRL_D = '\u0004'

/** Keys that every shell knows. In this field they must not act as shortcuts of the window. */
const isShellKey = ({ ctrlKey, altKey, key }: KeyboardEvent) => ctrlKey && !altKey && /^[bdklnp]$/.test(key)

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
          // On a Mac, these keys move and delete within the typed text.
          if (isShellKey(event) && !(isMac && input)) {
            event.preventDefault()
            if (event.key === 'd' && isRunning && !input)
              void useAgentStore.getState().sendBackgroundProcessInput(id, CTRL_D, false)
          }
          if (!isSubmitKey(event)) return
          event.preventDefault()
          send()
        }}
      />
      <Button {...button} disabled={!isRunning || !input} onClick={send} />
    </span>
  )
}
