import { Slider as Primitive } from 'radix-ui'
import { classNames } from './class-names.ts'

export interface SliderProps {
  label: string
  value: number
  onValueChange(value: number): void
  /** When the user lets go. */
  onValueCommit?(value: number): void
  min?: number
  max?: number
  step?: number
  disabled?: boolean
  className?: string
}

export function Slider({
  label,
  value,
  onValueChange,
  onValueCommit,
  min = 0,
  max = 100,
  step = 1,
  disabled,
  className,
}: SliderProps) {
  return (
    <Primitive.Root
      value={[value]}
      onValueChange={([next = min]) => onValueChange(next)}
      onValueCommit={([next = min]) => onValueCommit?.(next)}
      min={min}
      max={max}
      step={step}
      disabled={disabled}
      className={classNames('ui-slider', className)}
    >
      <Primitive.Track data-part="track">
        <Primitive.Range data-part="range" />
      </Primitive.Track>
      <Primitive.Thumb aria-label={label} />
    </Primitive.Root>
  )
}
