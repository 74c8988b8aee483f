import type { ReactNode } from 'react'

/** What every panel of the settings begins with. */
export function PanelHeading({ title, children }: { title: string; children: ReactNode }) {
  return (
    <header className="settings-heading">
      <h2>{title}</h2>
      <p>{children}</p>
    </header>
  )
}
