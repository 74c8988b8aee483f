import type { ComponentProps, ReactNode } from 'react'
import { classNames } from './class-names.ts'

export interface MessageFrameProps extends ComponentProps<'article'> {
  speaker: 'user' | 'assistant'
  /** An icon or a maker's mark; it hangs in the margin. */
  avatar: ReactNode
  /** Who speaks: a heading, by which a screen reader goes from message to message. */
  name: ReactNode
  /** Outside the column, at the left of the avatar. */
  time?: ReactNode
  /** At the right end of the name's line; with `className="under-pointer"` they show under the pointer only. */
  actions?: ReactNode
}

/** A message in the record; messages stand in a `ui-column`, 28 pixels apart. */
export function MessageFrame({
  speaker,
  avatar,
  name,
  time,
  actions,
  className,
  children,
  ...rest
}: MessageFrameProps) {
  return (
    <article {...rest} data-role={speaker} className={classNames('ui-message', className)}>
      <span aria-hidden className="ui-avatar">
        {avatar}
      </span>
      {time && <time>{time}</time>}
      <header>
        <h2 className="truncate">{name}</h2>
        {actions}
      </header>
      {children}
    </article>
  )
}
