/**
 * A control that shows no text of its own must be told its name: directly, or by the id that a label
 * points to (`Field` gives one).
 */
export type Named = { 'aria-label': string } | { 'aria-labelledby': string } | { id: string }
