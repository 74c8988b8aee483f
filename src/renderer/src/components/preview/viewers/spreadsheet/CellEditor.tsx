import { type KeyboardEvent, useLayoutEffect, useRef } from 'react'
import { isComposing, isSaveKey, isSubmitKey } from '../../../ui/typing-keys.ts'
import { asInFile } from '../line-ends.ts'

interface CellEditorProps {
  label: string
  text: string
  onSave(text: string): void
  /**
   * `step` leads to the next cell, seen from this one, as the key says that ended the editing; undefined when the user has
   * gone elsewhere.
   */
  onEnd(step?: Step): void
}

export interface Step {
  rows: number
  columns: number
}

/**
 * The field in the place of an edited cell: Enter, Tab or leaving it stores the text once, Escape leaves the cell as it was.
 */
export function CellEditor({ label, text, onSave, onEnd }: CellEditorProps) {
  const field = useRef<HTMLTextAreaElement>(null)
  const isOver = useRef(false)
  const save = useRef(onSave)
  save.current = (value) => onSave(asInFile(text, value))

  // `onBlur` is not called for a field that vanishes, as when a shortcut changes the conversation: its text is stored here.
  useLayoutEffect(() => {
    const element = field.current
    element?.select()
    return () => {
      if (!element || isOver.current || element.value === element.defaultValue) return
      isOver.current = true
      save.current(element.value)
    }
  }, [])

  const end = (isSaved: boolean, step?: Step) => {
    if (isOver.current || !field.current) return
    isOver.current = true
    if (isSaved) save.current(field.current.value)
    onEnd(step)
  }
  const keyDown = (event: KeyboardEvent) => {
    if (isSubmitKey(event)) {
      event.preventDefault()
      end(true, { rows: 1, columns: 0 })
    } else if (event.key === 'Tab' && !isComposing(event)) {
      event.preventDefault()
      end(true, { rows: 0, columns: event.shiftKey ? -1 : 1 })
    } else if (event.key === 'Escape' && !isComposing(event)) {
      event.stopPropagation()
      end(false, { rows: 0, columns: 0 })
    } else if (isSaveKey(event)) {
      // Ctrl+S goes on to the panel, which saves the file. The text of this cell has to be in it by then.
      end(true, { rows: 0, columns: 0 })
    }
  }
  return (
    <textarea
      ref={field}
      // biome-ignore lint/a11y/noAutofocus: the user has just asked to type here
      autoFocus
      className="sheet-editor"
      aria-label={label}
      data-takes-escape
      spellCheck={false}
      rows={1}
      defaultValue={text}
      onKeyDown={keyDown}
      onBlur={() => end(true)}
    />
  )
}
