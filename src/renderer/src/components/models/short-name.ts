/** The date of a model's release at the end of its id. */
const DATE_STAMP = /-\d{8}$/

/** "vendor/model-20250101" is "model" to its user. */
export const shortModelName = (id: string) => id.slice(id.lastIndexOf('/') + 1).replace(DATE_STAMP, '')

export const modelDisplayName = ({ id, name }: { id: string; name: string }) =>
  name || id.replace(DATE_STAMP, '')
