/** In the next row, since the button's own one is about to go: the keyboard stays in the list. */
export function focusSameButton(button: HTMLElement): void {
  const row = button.closest('li, article')
  if (!row) return
  const rows = [...(row.parentElement?.children ?? [])].filter(({ tagName }) => tagName === row.tagName)
  const neighbour = rows[rows.indexOf(row) + 1] ?? rows[rows.indexOf(row) - 1]
  const place = [...row.querySelectorAll('button')].indexOf(button as HTMLButtonElement)
  neighbour?.querySelectorAll('button')[place]?.focus()
}
