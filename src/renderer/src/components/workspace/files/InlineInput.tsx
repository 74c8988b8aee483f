import { useLayoutEffect, useRef, useState } from 'react'
import { keepsField } from '../../ui/keeps-field.ts'
import { isComposing, isSubmitKey } from '../../ui/typing-keys.ts'

export interface InlineInputProps {
  label: string
  /** To begin with. */
  name: string
  /** Selects it to its end, not only to its extension. */
  selectsAll: boolean
  /** Then the name that is there already, and none at all, leave it as it is. */
  isRename: boolean
  /** Answers what stands against the name, or nothing when it has been given. */
  onConfirm(name: string): Promise<string | undefined>
  /** `byKey`: the keyboard goes on from the row. */
  onCancel(byKey: boolean): void
}

export function InlineInput({ label, name, selectsAll, isRename, onConfirm, onCancel }: InlineInputProps) {
  const field = useRef<HTMLInputElement>(null)
  /** As the field holds it: without line breaks, which a file name may have. */
  const first = useRef('')
  const [isAsking, setAsking] = useState(false)
  const [problem, setProblem] = useState<string>()

  useLayoutEffect(() => {
    const { current: input } = field
    if (!input) return
    first.current = input.value
    const dot = input.value.lastIndexOf('.')
    input.focus()
    input.setSelectionRange(0, selectsAll || dot <= 0 ? input.value.length : dot)
  }, [selectsAll])

  const confirm = async () => {
    const typed = field.current?.value ?? ''
    const isUnchanged = typed === first.current || typed.trim() === name
    if (isRename && (isUnchanged || !typed.trim())) return onCancel(true)
    if (!typed.trim()) return
    setAsking(true)
    setProblem(await onConfirm(typed.trim()))
    setAsking(false)
  }
  return (
    <>
      <input
        ref={field}
        className="ui-input"
        aria-label={label}
        aria-invalid={problem !== undefined}
        autoComplete="off"
        spellCheck={false}
        defaultValue={name}
        readOnly={isAsking}
        onChange={() => setProblem(undefined)}
        onBlur={(event) => isAsking || keepsField(event) || onCancel(false)}
        onKeyDown={(event) => {
          const isCancel = event.key === 'Escape' && !isComposing(event)
          if (!isCancel && !isSubmitKey(event)) return
          event.preventDefault()
          if (isAsking) return
          if (isCancel) onCancel(true)
          else void confirm()
        }}
      />
      {problem && (
        <p role="alert" className="ui-popup" ref={showWhole}>
          {problem}
        </p>
      )}
    </>
  )
}

/** It hangs below its row, which may be the last in sight. */
const showWhole = (element: HTMLElement | null) => element?.scrollIntoView({ block: 'nearest' })
