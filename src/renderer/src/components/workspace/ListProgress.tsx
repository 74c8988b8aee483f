import type { ReactNode } from 'react'
import type { Tone } from '../ui/Badge.tsx'
import { Progress } from '../ui/Progress.tsx'

interface ListProgressProps {
  label: string
  /** From 0 to 100. */
  percent: number
  tone?: Tone | undefined
  /** The progress in words, at the right. */
  children: ReactNode
}

/** A bar with its name and its measure above it. */
export function ListProgress({ label, percent, tone, children }: ListProgressProps) {
  return (
    <div className="workspace-progress">
      <span>{label}</span>
      <span className="facts">{children}</span>
      <Progress label={label} value={percent / 100} tone={tone} />
    </div>
  )
}
