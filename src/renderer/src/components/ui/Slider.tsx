/*
 * Wraps the browser's range input, handing numbers to the caller and the filled share to the style
 * sheet.
 */
import type { ComponentProps, CSSProperties } from 'react'
import type { Named } from './accessible-name.ts'
import { classNames } from './class-names.ts'

export type SliderProps = Omit<ComponentProps<'input'>, 'type' | 'value' | 'min' | 'max' | 'onChange'> &
  Named & { value: number; onValueChange(value: number): void; min?: number; max?: number }

/**
 * `--filled` is the way covered from `min` to `max`: 15 between 10 and 20 gives 0.5.
 */
export function Slider({ value, onValueChange, min = 0, max = 100, className, ...rest }: SliderProps) {
  return (
    <input
      {...rest}
      type="range"
      min={min}
      max={max}
      value={value}
      className={classNames('ui-slider', className)}
      style={{ '--filled': (value - min) / (max - min) } as CSSProperties}
      onChange={(event) => onValueChange(event.target.valueAsNumber)}
    />
  )
}
