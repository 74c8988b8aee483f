export const error = {
  label: 'Error',
}
