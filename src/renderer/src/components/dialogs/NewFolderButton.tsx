/*
 * Opens a popover that asks for a name and has the caller make the folder. A refusal is shown at
 * the field and the popover stays open for another try; success closes it and, once it is gone,
 * hands the focus on through `onCreated`. A ref carries the news of success from the creation to
 * the closing.
 */
import { FolderPlus } from 'lucide-react'
import { useRef, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { Button, IconButton } from '../ui/Button.tsx'
import { Field } from '../ui/Field.tsx'
import { Input } from '../ui/Input.tsx'
import { Popover } from '../ui/Popover.tsx'
import { isSubmitKey } from '../ui/typing-keys.ts'

export interface NewFolderButtonProps {
  disabled: boolean
  /** Gives the reason why the folder can't be made, or nothing once it is there. */
  onCreate(name: string): Promise<string | undefined>
  /** Called when the popover is gone, so that the new folder can take the focus. */
  onCreated(): void
}

export function NewFolderButton({ disabled, onCreate, onCreated }: NewFolderButtonProps) {
  const { t } = useTranslation('dialogs')
  const [isOpen, setOpen] = useState(false)
  const [name, setName] = useState('')
  const [error, setError] = useState<string>()
  // Tells a closing after success from any other. It is read in an event handler and never drawn,
  // so it needs no state.
  const isCreated = useRef(false)

  // Opening and closing both begin afresh, so no name or error is left over for the next time.
  const change = (open: boolean) => {
    setOpen(open)
    isCreated.current = false
    setName('')
    setError(undefined)
  }
  const create = async () => {
    if (!name.trim()) return
    const problem = await onCreate(name.trim())
    // The name stays in the field, so that it can be corrected.
    if (problem) return setError(problem)
    change(false)
    // Must follow `change`, which clears the flag; the other way round, the new folder would never
    // get the focus.
    isCreated.current = true
  }
  return (
    <Popover
      label={t('file.newFolder')}
      open={isOpen}
      onOpenChange={change}
      align="end"
      className="w-70"
      onCloseAutoFocus={(event) => {
        // After a cancelled popover the focus goes where the popover itself sends it.
        if (!isCreated.current) return
        event.preventDefault()
        onCreated()
      }}
      trigger={<IconButton label={t('file.newFolder')} icon={<FolderPlus />} disabled={disabled} />}
    >
      <Field label={t('file.newFolder')} error={error && <span role="alert">{error}</span>}>
        {(control) => (
          <div className="flex gap-2">
            <Input
              {...control}
              spellCheck={false}
              value={name}
              onChange={(event) => {
                setName(event.target.value)
                setError(undefined)
              }}
              onKeyDown={(event) => {
                if (!isSubmitKey(event)) return
                event.preventDefault()
                void create()
              }}
            />
            <Button variant="primary" disabled={!name.trim()} onClick={create}>
              {t('file.create')}
            </Button>
          </div>
        )}
      </Field>
    </Popover>
  )
}
