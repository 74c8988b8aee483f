/** What a run waits for. How long, or how much longer, stands behind it. */
export const waiting = {
  notes: 'Reading the notes in {{folder}}…',
}
