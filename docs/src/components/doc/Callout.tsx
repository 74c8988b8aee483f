/*
 * Draws an aside whose tone and icon both come from one table entry, chosen by the callout's type,
 * around whatever content it is given.
 */
import { Info, Lightbulb, TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'

/**
 * The keys are also the permitted values of `type`, so a new kind needs only a new entry here.
 */
const KINDS = {
  info: { tone: 'info', Icon: Info },
  tip: { tone: 'success', Icon: Lightbulb },
  warning: { tone: 'warning', Icon: TriangleAlert },
}

export function Callout({ type, children }: { type: keyof typeof KINDS; children: ReactNode }) {
  const { tone, Icon } = KINDS[type]
  return (
    <aside className="docs-callout" data-tone={tone}>
      <Icon aria-hidden />
      <div>{children}</div>
    </aside>
  )
}
