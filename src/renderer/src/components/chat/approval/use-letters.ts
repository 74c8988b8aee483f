/**
 * Whether letters answer a question that comes by itself. Whoever writes a message while it appears goes on writing, at
 * any speed and after any pause, and "y" and "n" stand in most sentences. So letters count only while nobody writes: no text
 * is half written and nothing was typed lately, or the question has been touched since.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { isComposing } from '../../ui/typing-keys.ts'

const WRITING_MS = 3000
const TOUCHES = /^(Tab|Arrow.+)$/

/** `isReady` says that what is pressed from now on is meant for the question. */
export function useLetters(question: string | undefined, isReady: boolean): boolean {
  const wroteAt = useRef(Number.NEGATIVE_INFINITY)
  const isHalfWritten = useRef(false)
  const [isOn, setOn] = useState(false)

  useEffect(() => {
    const note = (event: Event) => {
      // Switches and lists report a change as "input" too, but as an event of no special kind.
      if (event instanceof InputEvent) wroteAt.current = performance.now()
    }
    addEventListener('input', note, true)
    return () => removeEventListener('input', note, true)
  }, [])

  // Before the dialog takes the focus. A question that follows another one finds it there, and goes by what held for that.
  useLayoutEffect(() => {
    if (question === undefined) isHalfWritten.current = false
    else {
      isHalfWritten.current ||= holdsText(document.activeElement)
      setOn(!isHalfWritten.current && performance.now() - wroteAt.current > WRITING_MS)
    }
  }, [question])

  // Whoever sent a message, and reads what is asked a second later, is not to find the keys dead for good.
  useEffect(() => {
    if (question === undefined || isOn || isHalfWritten.current) return
    let timer: ReturnType<typeof setTimeout>
    const look = () => {
      const left = wroteAt.current + WRITING_MS - performance.now()
      if (left > 0) timer = setTimeout(look, left)
      else setOn(true)
    }
    look()
    return () => clearTimeout(timer)
  }, [question, isOn])

  useEffect(() => {
    if (question === undefined) return
    // It holds for the next question too, which may follow at once.
    const note = (isWriting: boolean) => {
      isHalfWritten.current = isWriting
      wroteAt.current = isWriting ? performance.now() : Number.NEGATIVE_INFINITY
      setOn(!isWriting)
    }
    const touch = () => isReady && note(false)
    const press = (event: KeyboardEvent) => {
      if (TOUCHES.test(event.key)) touch()
      else if (isOtherLetter(event)) note(true)
    }
    addEventListener('keydown', press, true)
    addEventListener('pointerdown', touch, true)
    return () => {
      removeEventListener('keydown', press, true)
      removeEventListener('pointerdown', touch, true)
    }
  }, [question, isReady])

  return isOn
}

function holdsText(field: Element | null): boolean {
  // A switch has a value, too, but no place in it to write at.
  const isField =
    field instanceof HTMLTextAreaElement ||
    (field instanceof HTMLInputElement && field.selectionStart !== null)
  return isField && field.value.trim() !== ''
}

function isOtherLetter(press: KeyboardEvent): boolean {
  const isShortcut = press.ctrlKey || press.metaKey || press.altKey
  return isComposing(press) || (!isShortcut && /^[^\syn]$/iu.test(press.key))
}
