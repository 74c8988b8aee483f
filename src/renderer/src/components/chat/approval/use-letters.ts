/**
 * Whether the keys Y and N answer a question that appears by itself. A user who is writing a message just then goes on
 * typing, at any speed and after any pause, and most sentences contain both letters. So the keys count only while nobody
 * writes: no text is half written and nothing was typed lately, or the question has been touched since.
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
      // Switches and lists report a change as "input" too, but not with an `InputEvent`.
      if (event instanceof InputEvent) wroteAt.current = performance.now()
    }
    addEventListener('input', note, true)
    return () => removeEventListener('input', note, true)
  }, [])

  // Looks at the focused field before the dialog takes the focus. A question that follows another one finds the dialog
  // focused, so what held for the first still counts.
  useLayoutEffect(() => {
    if (question === undefined) isHalfWritten.current = false
    else {
      isHalfWritten.current ||= holdsText(document.activeElement)
      setOn(!isHalfWritten.current && performance.now() - wroteAt.current > WRITING_MS)
    }
  }, [question])

  // The keys start to work once nothing was typed for a while. Otherwise a user who sends a message right before the
  // question would find them dead for good.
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
    // Whether the user is writing is also kept in the refs, for the next question, which may follow at once.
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
  // A switch has a `value` too, but no `selectionStart`.
  const isField =
    field instanceof HTMLTextAreaElement ||
    (field instanceof HTMLInputElement && field.selectionStart !== null)
  return isField && field.value.trim() !== ''
}

function isOtherLetter(press: KeyboardEvent): boolean {
  const isShortcut = press.ctrlKey || press.metaKey || press.altKey
  return isComposing(press) || (!isShortcut && /^[^\syn]$/iu.test(press.key))
}
