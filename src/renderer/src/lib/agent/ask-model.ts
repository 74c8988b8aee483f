/** Puts one question to a model, outside of any conversation and without tools. */
import { nanoid } from 'nanoid'
import type { TokenUsage } from '../../base/api/messages.ts'
import type { ProviderConfig } from '../../base/api/provider.ts'
import { ProviderRequestError } from '../../base/api/provider-request-error.ts'
import { createSignedInProvider } from '../provider-sign-in/signed-in-provider.ts'

interface Question {
  config: ProviderConfig
  systemPrompt: string
  text: string
  signal: AbortSignal
  /** An answer that was cut off, such as by its length limit, is no failure: its beginning is enough. */
  mayBeCutOff?: boolean
  /** Called with the whole answer so far, each time that it changes. It is empty again when the answer begins anew. */
  onText?(said: string): void
  onUsage?(usage: TokenUsage): void
}

/**
 * Answers all that the model says, without what it has thought aloud before. Fails with what the service reports, and
 * when it is stopped: a stream that breaks off ends like a finished one, and half an answer would pass for the whole.
 */
export async function askModel({
  config,
  systemPrompt,
  text,
  signal,
  mayBeCutOff,
  onText,
  onUsage,
}: Question): Promise<string> {
  // The prompt is not cached: no later request goes on from this one, and caching a prompt costs more than reading it once.
  const request = { ...config, systemPrompt, enableSystemPromptCache: false }
  const question = { id: nanoid(), role: 'user' as const, content: text, createdAt: Date.now() }
  let said = ''
  for await (const event of createSignedInProvider(request).sendMessage([question], [], request, signal)) {
    if (event.type === 'error' && !signal.aborted) throw new ProviderRequestError(event.error)
    if (event.type === 'message_end' && event.usage) onUsage?.(event.usage)
    if (event.type === 'message_end' && event.cutOff && !mayBeCutOff) {
      const message = event.explanation ?? 'The answer was cut off before its end'
      throw new ProviderRequestError({ type: event.cutOff, message })
    }
    if (event.type === 'begun_anew') said = ''
    else if (event.type === 'text_start' && said) said += '\n\n'
    else if (event.type !== 'text_delta') continue
    else said += event.text
    onText?.(said.trimStart())
  }
  signal.throwIfAborted()
  return said.trim()
}
