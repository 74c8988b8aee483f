/** The protected storage may be locked. Whatever it has refused is asked again once the user has opened it. */
import { ChannelError } from '#shared/channel/client.ts'

const listeners = new Set<() => void>()
const refused = new Set<() => unknown>()

/** Calls the listener when the protected storage does not open: secrets are missing, or new ones last only until the application quits. */
export function onSecretsRefused(listener: () => void): () => void {
  listeners.add(listener)
  if (refused.size) listener()
  return () => void listeners.delete(listener)
}

export const areSecretsRefused = () => refused.size > 0

/** Asks the protected storage again for whatever it has refused, in every store. */
export function retryRefusedSecrets(): void {
  const attempts = [...refused]
  refused.clear()
  for (const attempt of attempts) attempt()
}

export function reportRefusal(message: string, error: unknown, attempt: () => unknown): void {
  console.error(`[Secrets] ${message}:`, error)
  // When the connection to the application is lost, the window says so by itself.
  if (error instanceof ChannelError && error.code === 'CONNECTION_LOST') return
  refused.add(attempt)
  for (const listener of listeners) listener()
}
