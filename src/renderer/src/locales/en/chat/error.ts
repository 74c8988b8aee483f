export const error = {
  label: 'Error',
  /** Before what went wrong. */
  before: 'Error:',
}
