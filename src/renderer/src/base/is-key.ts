/** Whether a table, such as that of the texts for some reasons, has an entry of this name. */
export const isKey = <Key extends string>(table: Record<Key, unknown>, name = ''): name is Key =>
  Object.hasOwn(table, name)
