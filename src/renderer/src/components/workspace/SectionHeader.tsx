import type { ReactNode } from 'react'
import { Badge, type Tone } from '../ui/Badge.tsx'
import { PanelCaption } from '../ui/PanelHeader.tsx'

interface SectionHeaderProps {
  icon: ReactNode
  label: ReactNode
  count?: number
  tone?: Tone
}

/** The title of a `workspace-section`, with how many things it holds. */
export function SectionHeader({ icon, label, count, tone }: SectionHeaderProps) {
  return (
    <PanelCaption icon={icon} title={label}>
      {count ? <Badge tone={tone}>{count}</Badge> : null}
    </PanelCaption>
  )
}
