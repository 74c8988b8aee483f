/**
 * One secret of a store, in the three places where it can be: the store, the protected storage, and the store's file,
 * in which an earlier version may have left it. The protected storage may be locked or away when the page starts, so
 * what it holds is a text, null for nothing, or undefined while that is not known, which is never taken for nothing.
 *
 * | protected storage      | left in the file | to do                              | the file then holds   |
 * | ---------------------- | ---------------- | ---------------------------------- | --------------------- |
 * | not known              | nothing          | save only what the user has typed  | nothing               |
 * | not known              | a value          | save only what the user has typed  | the value left in it  |
 * | nothing                | nothing          | save what the store holds          | an empty text, if the store holds none |
 * | the store's value      | nothing          | nothing                            | nothing               |
 * | another value          | nothing          | save the store's, or delete        | nothing               |
 * | the store's, for good  | a value          | take it out of the file            | nothing               |
 * | the store's, this run  | the same value   | nothing: the file is its only lasting place | the value left in it |
 */
import type { SecretName } from '#shared/services/secrets.ts'

export interface Secret {
  name: SecretName
  /** Its value in the store; undefined when the store no longer has a place for it. */
  value: string | undefined
  /** Its value in the protected storage. */
  stored?: string | null
  /** The protected storage keeps it only until the application quits: the system has none of its own. */
  isFleeting?: boolean
  /** What an earlier version left in the file. */
  left?: string
}

/** An empty text in the file stands for "none"; a secret that exists is left out. */
export function readFromFile(name: SecretName, found: unknown): Secret & { value: string } {
  const value = typeof found === 'string' ? found : ''
  return { name, value, left: value || undefined, stored: found === '' ? null : undefined }
}

/** What the file holds in the place of the secret; undefined when the field is left out. */
export function toFile({ value, stored, left }: Secret): string | undefined {
  if (left !== undefined) return left
  return value || stored !== null ? undefined : ''
}

export function isSaved({ value, stored, left }: Secret): boolean {
  if (value === undefined) return stored === null
  if (stored === undefined) return value === '' || value === left
  return value === (stored ?? '')
}

/** Whether the copy in the file can be deleted, since the protected storage has the value that counts now. */
export function canLeaveFile({ isFleeting, stored, left }: Secret): boolean {
  return left !== undefined && stored !== undefined && !(isFleeting && stored === left)
}
