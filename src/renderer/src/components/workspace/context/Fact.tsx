import type { ReactNode } from 'react'

/** One line of what is known, with its icon. */
export function Fact({ icon, children }: { icon: ReactNode; children: ReactNode }) {
  return (
    <div className="workspace-fact">
      {icon}
      <span className="min-w-0">{children}</span>
    </div>
  )
}
