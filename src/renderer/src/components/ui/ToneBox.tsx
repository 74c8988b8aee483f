import type { ComponentProps, ReactNode } from 'react'
import type { Tone } from './Badge.tsx'
import { classNames } from './class-names.ts'

export interface ToneBoxProps extends Omit<ComponentProps<'div'>, 'title'> {
  /** Without one it is grey. */
  tone: Tone | undefined
  /** An icon beside it in the margin. */
  mark?: ReactNode
  title?: ReactNode
}

/**
 * A box in a conversation for what does not come from the agent that writes: a message of a teammate, an answer of the user,
 * an error.
 */
export function ToneBox({ tone, mark, title, className, children, ...rest }: ToneBoxProps) {
  return (
    <div {...rest} data-tone={tone} className={classNames('ui-tone-box', className)}>
      {mark && <span className="ui-mark ui-mark-beside">{mark}</span>}
      {title && <b>{title}</b>}
      {children && <div className="ui-tone-text">{children}</div>}
    </div>
  )
}

export interface RunBoxProps {
  tone: Tone
  /** The run is over and no longer draws the eye. */
  isQuiet?: boolean
  icon: ReactNode
  title: ReactNode
  badge?: ReactNode
  description?: ReactNode
  facts?: ReactNode
  actions?: ReactNode
  /** The run's own steps and words. */
  children?: ReactNode
}

/** A run with lines of its own inside, such as a sub-agent. */
export function RunBox({
  tone,
  isQuiet,
  icon,
  title,
  badge,
  description,
  facts,
  actions,
  children,
}: RunBoxProps) {
  return (
    <section className="ui-run-box" data-tone={tone} data-quiet={isQuiet || undefined}>
      <header>
        <span className="ui-tile">{icon}</span>
        <div>
          <b>{title}</b>
          {badge}
          {description && <small className="truncate">{description}</small>}
        </div>
        <span className="ui-run-end">
          <span className="facts">{facts}</span>
          {actions}
        </span>
      </header>
      {children && <div className="ui-run-body">{children}</div>}
    </section>
  )
}
