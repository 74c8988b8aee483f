/**
 * Both ends prove that they know the window's key before anything else is said, and the key itself never travels:
 * once the host has ended, another user of the machine may listen at its address, where an open page would
 * come back to.
 */
export type Greeting = { nonce: string }
export type HostGreeting = Greeting & { proof: string }
export interface PageProof extends Arrival {
  proof: string
}

/** What a page tells of itself when it connects. */
export interface Arrival {
  /** The last event that the page has seen; null when it has seen none. */
  after: number | null
  /** A window keeps its name when it is loaded again or has lost its connection. */
  window: string
  /** Its user knows what is at work in another window, and wants to go on here. */
  takesOver: boolean
}

export interface Nonces {
  page: string
  host: string
}

export function createNonce(): string {
  return toText(crypto.getRandomValues(new Uint8Array(24)))
}

/** What each end signs. The two texts differ, so that nobody can send an end's own proof back to it. */
export function wordsOf(side: 'page' | 'host', nonces: Nonces): string {
  return `${side} ${nonces.page} ${nonces.host}`
}

/** The page's way to sign; the host has a faster one. */
export async function prove(key: string, side: 'page' | 'host', nonces: Nonces): Promise<string> {
  const encoder = new TextEncoder()
  const algorithm = { name: 'HMAC', hash: 'SHA-256' }
  const secret = await crypto.subtle.importKey('raw', encoder.encode(key || ' '), algorithm, false, ['sign'])
  const said = encoder.encode(wordsOf(side, nonces))
  return toText(new Uint8Array(await crypto.subtle.sign('HMAC', secret, said)))
}

function toText(bytes: Uint8Array): string {
  return btoa(String.fromCharCode(...bytes))
}
