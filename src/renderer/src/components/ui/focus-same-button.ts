/**
 * Focuses the same button in the next row, or in the previous one if there is no next: the button's own row is about to go,
 * and the keyboard stays in the list. Answers false when it was the only row.
 */
export function focusSameButton(button: HTMLElement): boolean {
  const row = button.closest('li, article')
  if (!row) return false
  const rows = [...(row.parentElement?.children ?? [])].filter(({ tagName }) => tagName === row.tagName)
  const neighbour = rows[rows.indexOf(row) + 1] ?? rows[rows.indexOf(row) - 1]
  const place = [...row.querySelectorAll('button')].indexOf(button as HTMLButtonElement)
  const next = neighbour?.querySelectorAll('button')[place]
  next?.focus()
  return next !== undefined
}
