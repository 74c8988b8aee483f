import { type ComponentProps, type MouseEvent, type ReactNode, useId } from 'react'
import type { Tone } from './Badge.tsx'
import { classNames } from './class-names.ts'

export interface ListRowProps extends Omit<ComponentProps<'div'>, 'title'> {
  icon?: ReactNode
  /** Colours the icon. */
  tone?: Tone | undefined
  title: ReactNode
  /** A second line. */
  description?: ReactNode
  /** The chosen row. */
  isCurrent?: boolean
  /** Shown, but out of use. */
  isOff?: boolean
  /** State, mode, count. */
  end?: ReactNode
  /** Buttons of the row's own; with `className="under-pointer"` they show under the pointer only. */
  actions?: ReactNode
  /** Without it the row is no button: for a title that is being typed, say. */
  onChoose?(event: MouseEvent): void
  /** Of the button: -1 where arrow keys lead from row to row. */
  tabIndex?: number
}

export function ListRow({
  icon,
  tone,
  title,
  description,
  isCurrent,
  isOff,
  end,
  actions,
  onChoose,
  tabIndex,
  className,
  ...rest
}: ListRowProps) {
  const endId = useId()
  const content = (
    <>
      {icon}
      <span className="min-w-0 flex-1">
        <span className="block truncate">{title}</span>
        {description && <small className="truncate">{description}</small>}
      </span>
    </>
  )
  return (
    <div
      {...rest}
      data-tone={tone}
      data-current={isCurrent || undefined}
      data-off={isOff || undefined}
      className={classNames('ui-row', className)}
    >
      {onChoose ? (
        <button
          type="button"
          className="ui-row-main"
          tabIndex={tabIndex}
          aria-current={isCurrent ? 'true' : undefined}
          aria-describedby={end ? endId : undefined}
          onClick={onChoose}
        >
          {content}
        </button>
      ) : (
        <div className="ui-row-main">{content}</div>
      )}
      {end && (
        <span id={endId} className="ui-row-end">
          {end}
        </span>
      )}
      {actions}
    </div>
  )
}
