import type { Done, OrFailed } from '../answers.ts'

/** Receives the browser's redirect at the end of a provider's sign-in. */
export interface OAuthCallbackServer {
  start(args: {
    requestId: string
    port?: number
    path?: string
    expectedState?: string
  }): OrFailed<{ port: number; redirectUri: string }>
  stop(args: { requestId?: string }): Done
}

export interface OAuthEvents {
  callbackReceived: {
    requestId: string
    code: string | null
    state: string | null
    error: string | null
    errorDescription: string | null
  }
}
