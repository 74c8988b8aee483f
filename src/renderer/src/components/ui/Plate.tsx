import { SquareTerminal } from 'lucide-react'
import type { ReactNode } from 'react'
import type { Tone } from './Badge.tsx'

export interface PlateProps {
  /** "code" is code in an answer, whose title is its language; "file" is all else. */
  kind?: 'file' | 'code'
  /** Colours the frame by the state of what it shows. */
  tone?: Tone | undefined
  /** Read aloud when one comes to it; without it the plate is not announced. */
  label?: string
  icon?: ReactNode
  title?: ReactNode
  facts?: ReactNode
  /** Buttons at the right, size "sm". */
  actions?: ReactNode
  footer?: ReactNode
  children: ReactNode
}

/** The frame around code, a change or an output. Never put one within another. */
export function Plate({
  kind = 'file',
  tone,
  label,
  icon,
  title,
  facts,
  actions,
  footer,
  children,
}: PlateProps) {
  const hasHeader = icon || title || facts || actions
  return (
    <div
      className="ui-plate"
      data-kind={kind}
      data-tone={tone}
      {...(label && { role: 'group', 'aria-label': label })}
    >
      {hasHeader && (
        <header>
          {icon}
          {title && <span className="ui-plate-title truncate">{title}</span>}
          {facts && <span className="facts">{facts}</span>}
          {actions && <span className="ui-plate-actions">{actions}</span>}
        </header>
      )}
      {children}
      {footer && <footer>{footer}</footer>}
    </div>
  )
}

export interface TerminalPlateProps {
  /** The whole command: it wraps and scrolls, and is never cut. */
  command: string
  /** Stands at the right of the command: a word for the place, badges, counts, a button that copies. */
  facts?: ReactNode
  /** Buttons and the field for input. */
  footer?: ReactNode
  /** The output, in a `<pre>`. */
  children?: ReactNode
}

/** A command and what it prints; dark in both themes. */
export function TerminalPlate({ command, facts, footer, children }: TerminalPlateProps) {
  return (
    <div className="ui-terminal">
      <div className="dark">
        <header>
          <pre>{command}</pre>
          <div>
            <SquareTerminal aria-hidden />
            {facts}
          </div>
        </header>
        {children && <div className="ui-terminal-output">{children}</div>}
        {footer && <footer>{footer}</footer>}
      </div>
    </div>
  )
}
