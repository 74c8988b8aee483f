/*
 * Turns a fraction into the percentage that the radix-ui primitive takes, and draws it by shifting
 * the indicator to the left by the part still missing.
 */
import { Progress as Primitive } from 'radix-ui'
import type { Tone } from './Badge.tsx'
import { classNames } from './class-names.ts'

export interface ProgressProps {
  label: string
  /** From 0 to 1; null while nobody knows. */
  value: number | null
  tone?: Tone | undefined
  className?: string
}

export function Progress({ label, value, tone, className }: ProgressProps) {
  // Values outside the range are clamped: 1.2 gives 100. For 0.25 the percent is 25 and the shift
  // -75%; null stays null and sets no shift.
  const percent = value === null ? null : Math.min(100, Math.max(0, value * 100))
  return (
    <Primitive.Root
      aria-label={label}
      value={percent}
      data-tone={tone}
      className={classNames('ui-progress', className)}
    >
      <Primitive.Indicator style={percent === null ? undefined : { translate: `${percent - 100}%` }} />
    </Primitive.Root>
  )
}
