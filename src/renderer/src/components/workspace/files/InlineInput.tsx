import { useLayoutEffect, useRef, useState } from 'react'
import { keepsField } from '../../ui/keeps-field.ts'
import { isComposing, isSubmitKey } from '../../ui/typing-keys.ts'

export interface InlineInputProps {
  label: string
  /** The name that the field begins with. */
  name: string
  /** Selects the whole name, not only the part before the extension. */
  selectsAll: boolean
  /** The field renames an entry: an unchanged or empty name then cancels. */
  isRename: boolean
  /** Answers why the name cannot be given, or nothing when it has been. */
  onConfirm(name: string): Promise<string | undefined>
  /** `byKey` says that a key was pressed: the keyboard then goes on from the row. */
  onCancel(byKey: boolean): void
}

export function InlineInput({ label, name, selectsAll, isRename, onConfirm, onCancel }: InlineInputProps) {
  const field = useRef<HTMLInputElement>(null)
  /** The first name as the field holds it: without the line breaks that a file name may have. */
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

/** The problem hangs below its row, which may be the last in sight. */
const showWhole = (element: HTMLElement | null) => element?.scrollIntoView({ block: 'nearest' })
