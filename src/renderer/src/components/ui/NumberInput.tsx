import { type ComponentProps, useEffect, useRef, useState } from 'react'
import type { Named } from './accessible-name.ts'
import { Input } from './Input.tsx'

type NumberInputProps = Omit<ComponentProps<'input'>, 'value' | 'type' | 'min' | 'max' | 'step'> &
  Named & {
    min?: number
    max?: number
    /** Below 1 the number may have a fraction. */
    step?: number
    /**
     * For a form that waits until all is right. A number that does not fit then stays as it was typed, and does not become
     * the value.
     */
    onWrong?(isWrong: boolean): void
  } & (
    | { isOptional: true; value: number | undefined; onValueChange(value: number | undefined): void }
    | { isOptional?: false; value: number; onValueChange(value: number): void }
  )

/**
 * A typed number counts once the field is left, or with Enter, since half a number is one too. What is no number leaves the
 * value as it was, and what is too small or too large becomes the nearest number that is allowed.
 */
export function NumberInput({
  value,
  onValueChange,
  isOptional,
  min = 0,
  max,
  step = 1,
  onWrong,
  ...rest
}: NumberInputProps) {
  const [text, setText] = useState<string>()

  const read = (typed: string) => {
    if (typed === '') return isOptional ? undefined : value
    const number = step < 1 ? Number(typed) : Math.round(Number(typed))
    return number >= 0 ? Math.min(Math.max(number, min), max ?? Number.POSITIVE_INFINITY) : value
  }
  const take = () => {
    if (text === undefined) return
    const isWrong = text !== '' && (Number(text) < min || (step >= 1 && !Number.isInteger(Number(text))))
    onWrong?.(isWrong)
    if (onWrong && isWrong) return
    setText(undefined)
    const number = read(text)
    if (number !== value) (onValueChange as (value: number | undefined) => void)(number)
  }

  // Takes the typed number when the field disappears: a key can close the page around it, and `onBlur` is not called then.
  // An error in the field no longer matters.
  const leave = () => {
    take()
    onWrong?.(false)
  }
  const latest = useRef(leave)
  latest.current = leave
  useEffect(() => () => latest.current(), [])

  return (
    <Input
      {...rest}
      type="number"
      min={min}
      max={max}
      step={step}
      value={text ?? value ?? ''}
      onChange={({ target }) => setText(target.value)}
      onBlur={take}
      // The wheel would change the number when the user only means to scroll the page.
      onWheel={({ currentTarget }) => currentTarget.blur()}
      onKeyDown={({ key }) => key === 'Enter' && take()}
    />
  )
}
