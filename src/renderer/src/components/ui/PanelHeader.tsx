import type { ReactNode } from 'react'

export interface PanelHeaderProps {
  icon?: ReactNode
  title: ReactNode
  /** Buttons at the right. */
  children?: ReactNode
}

export function PanelHeader({ icon, title, children }: PanelHeaderProps) {
  return (
    <header className="ui-panel-header">
      {icon}
      <h2 className="truncate">{title}</h2>
      {children}
    </header>
  )
}

/** The title of a part of a panel; `isRuled` draws a line above it, where another part ends. */
export function PanelCaption({ icon, title, isRuled, children }: PanelHeaderProps & { isRuled?: boolean }) {
  return (
    <header className="ui-panel-caption" data-ruled={isRuled || undefined}>
      {icon}
      <h3 className="truncate">{title}</h3>
      {children}
    </header>
  )
}
