/** What a scripted model server answers. */

/** An error as a service tells it within an answer. */
export interface StreamError {
  message: string
  [field: string]: unknown
}

export type Step =
  /** A piece of the answer. A function is called when its turn comes. */
  | { text: string | (() => string) }
  /** In the Responses format: a message of its own, marked as a comment or as the answer. */
  | { phase: string }
  /** The signature is what the server wants back unread: encrypted reasoning, in the Responses format. */
  | { thinking: string; signature?: string }
  /** A thought that its reader may not see: what it holds only the server can read. */
  | { hiddenThinking: string }
  /** An input given as text is sent as it stands, whole or not. */
  | { tool: string; input?: object | string; id?: string }
  | { usage: Usage }
  /** The format's own word for the end, in place of the usual one. */
  | { stop: string }
  /** An error within the stream. */
  | { error: StreamError }
  /** Sent as it stands, for answers that no correct server gives. */
  | { raw: string }
  | { delay: number }
  /** Waits until the test resolves this promise. */
  | { until: Promise<unknown> }
  | { wait: 'forever' }
  /** Refuses the request. An object as the body goes out as JSON. */
  | { status: number; body?: unknown }
  | { headers: Record<string, string> }
  /** The body goes out in pieces of this size, so that they cut through events and characters. */
  | { pieceBytes: number }
  /** After this many bytes of the body the connection breaks, or the body just ends there. */
  | { cutAt: number; how?: 'break' | 'end' }

export interface Usage {
  input: number
  output: number
  cacheRead?: number
  cacheWrite?: number
  reasoning?: number
}

/** One answer for every request, one for each in their order, or one worked out from the request. */
export type Script = Step[] | Step[][] | ((request: ReceivedRequest) => Step[])

export type WireFormat = 'anthropic' | 'openai-chat' | 'openai-responses'

export interface ReceivedRequest {
  method: string
  path: string
  /** When it began to arrive, in milliseconds of the clock. */
  receivedAt: number
  /** When its answer had been sent whole. */
  answeredAt?: number
  headers: Record<string, string | string[] | undefined>
  /** The parsed JSON, or the text as it came. */
  body: unknown
  format: WireFormat | undefined
  /** Settles when the client has gone before the answer had ended. */
  hungUp: Promise<void>
}

/** Writes an answer in one wire format; each text is one piece on the wire. */
export interface Speaker {
  begin(usage: Usage): string[]
  text(piece: string): string[]
  /** The text that comes next is a message of its own. */
  phase?(name: string): string[]
  thinking(piece: string, signature?: string): string[]
  hiddenThinking(data: string): string[]
  tool(call: { id: string; name: string; args: string }): string[]
  error(error: StreamError): string[]
  end(usage: Usage, stop?: string): string[]
}

export type NewId = (prefix: string) => string

export const sendEvent = (name: string, data: object) => `event: ${name}\ndata: ${JSON.stringify(data)}\n\n`

/** Arguments arrive in pieces that fall anywhere in their JSON. */
export const cutArguments = (args: string): string[] => args.match(/[\s\S]{1,12}/g) ?? []
