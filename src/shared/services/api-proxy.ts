import type { FailureWords } from '../answers.ts'

/** Every request to a model provider leaves through the host; it never parses what streams back. */
export interface ApiProxy {
  /**
   * Never fails: a transport failure answers `statusCode` 0 with its `error`. `limitMs` is for servers that think for longer
   * than the usual 15 seconds.
   */
  request(args: HttpRequest & { limitMs?: number }): HttpAnswer
  /** Sends the beginning of a long body ahead of the request, or of another piece, that follows it. */
  keepBody(piece: Pick<StreamRequest, 'requestId' | 'body' | 'follows'>): void
  /** Answers with events alone, each carrying the `requestId` that the caller chose. */
  startStream(args: StreamRequest): void
  abortStream(args: { requestId: string }): void
}

/** Why a request or its answer did not get through. */
export interface ExchangeWords extends FailureWords {
  reason:
    | 'unreachable'
    | 'noAddress'
    | 'keyUnreadable'
    | 'proxyFailed'
    | 'proxyScripted'
    | 'wrongClock'
    | 'intercepted'
    | 'timedOut'
    | 'brokeOff'
}

export interface ApiProxyEvents {
  quotaUpdate: {
    requestId: string
    url: string
    providerId?: string
    providerBuiltinId?: string
    quota: QuotaInfo
  }
  streamChunk: { requestId: string; data: string }
  streamEnd: { requestId: string }
  /** With a status, the error is what the service has said. It may also say when it wants to be asked again. */
  streamError: {
    requestId: string
    error: string
    status?: number
    retryAfterMs?: number
    words?: ExchangeWords
  }
}

export interface HttpRequest {
  url: string
  method: string
  headers: Record<string, string>
  /** Long ones come as bytes, which cross the channel as they are. */
  body?: string | Uint8Array
  useSystemProxy?: boolean
}

export interface StreamRequest extends HttpRequest {
  requestId: string
  /** The body begins and ends with so many bytes of this earlier one; `body` is only what stands between them. */
  follows?: { requestId: string; start: number; end: number }
  /** Another request may build on this body, so the host keeps it for a while. */
  isFollowed?: boolean
  providerId?: string
  providerBuiltinId?: string
}

/** How long the host keeps the body of a request that is followed, and up to which size. */
export const KEPT_BODY = { ms: 600_000, bytes: 8 * 2 ** 20 }

export type HttpAnswer =
  | { statusCode: number; body: string; error?: undefined }
  | { statusCode: 0; error: string; words: ExchangeWords; body?: undefined }

/** Account quota that a provider reports in its response headers; a missing header leaves its field out. */
export interface QuotaInfo {
  type: 'codex'
  planType?: string
  primary?: QuotaWindow
  secondary?: QuotaWindow
  primaryOverSecondaryLimitPercent?: number
  credits?: { hasCredits?: boolean; balance?: number; unlimited?: boolean }
  fetchedAt: number
}

export interface QuotaWindow {
  usedPercent?: number
  windowMinutes?: number
  resetAt?: string
  resetAfterSeconds?: number
}
