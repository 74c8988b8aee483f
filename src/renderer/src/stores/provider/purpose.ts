import type { ModelRecord } from './records.ts'

/** Lists that were fetched from a service say nothing of what a model is for, but its name mostly does. */
const SIGNS: [Purpose, RegExp][] = [
  ['other', /tts|embed|bge-|minilm|rerank|moderation|dall-e|image|diffusion|realtime|audio/i],
  ['speech', /whisper|transcri|speech|asr\b/i],
]

type Purpose = NonNullable<ModelRecord['category']> | 'other'

export const purposeOf = ({ id, category }: ModelRecord): Purpose =>
  category ?? SIGNS.find(([, sign]) => sign.test(id))?.[0] ?? 'chat'
