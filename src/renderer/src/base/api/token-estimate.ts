import { createPause } from '../pause.ts'

const SPECIAL_TOKENS = {
  // These two count as one token each where a text spells them out. The special tokens of other encodings are plain text.
  allowedSpecial: new Set(['<|endoftext|>', '<|endofprompt|>']),
  disallowedSpecial: new Set<string>(),
}

/**
 * The number of a text's tokens in the o200k_base encoding, for display before anything is sent. After an abort, it is only
 * a part of them.
 */
export async function estimateTokens(text: string, signal?: AbortSignal): Promise<number> {
  if (!text) return 0
  // Loaded on first use: the vocabulary has 2 MB.
  const { encodeGenerator } = await import('gpt-tokenizer/encoding/o200k_base')
  let count = 0
  // Counting a pasted megabyte takes up to a second, in which other texts may be asked about.
  const pause = createPause()
  for (const tokens of encodeGenerator(text, SPECIAL_TOKENS)) {
    count += tokens.length
    if (signal?.aborted) break
    await pause()
  }
  return count
}
