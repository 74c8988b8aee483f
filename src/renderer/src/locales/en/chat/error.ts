export const error = {
  label: 'Error',
  /** Stands before the message of a failure. */
  before: 'Error:',
}
