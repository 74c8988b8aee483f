import type { KeyboardEvent } from 'react'

/**
 * A list of rows is one stop of the Tab key, at the chosen row; the arrow keys go on from there and choose. For the
 * element around `ListRow`s that all have `tabIndex` -1 but for one.
 */
export function walkRows(event: KeyboardEvent<HTMLElement>): void {
  const rows = [...event.currentTarget.querySelectorAll<HTMLElement>('button.ui-row-main')]
  const current = rows.indexOf(event.target as HTMLElement)
  const places: Record<string, number> = {
    ArrowUp: current - 1,
    ArrowDown: current + 1,
    Home: 0,
    End: rows.length - 1,
  }
  const next = rows[places[event.key] ?? -1]
  if (current < 0 || !next) return
  event.preventDefault()
  next.focus()
  next.click()
}
