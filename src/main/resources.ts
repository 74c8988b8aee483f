import { fileURLToPath } from 'node:url'

/** What comes with the application besides its code. */
export const RESOURCES = fileURLToPath(new URL('../../resources', import.meta.url))
