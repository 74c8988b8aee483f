/** Ids from elsewhere become keys of plain objects: one such as "__proto__" would find there what every object has. */
export const isUsableId = (id: unknown): id is string => typeof id === 'string' && id !== '' && !(id in {})
