import type { CallFailure } from '../../base/api/messages.ts'

/** What the translation agent does, for the user to follow: its rounds, each with the calls that it makes. */
export interface TranslationRound {
  calls: TranslationCall[]
}

export interface TranslationCall {
  id: string
  tool: string
  /** The file, or the beginning of the text that is replaced. */
  subject?: string | undefined
  /** The length of the text that the call writes. */
  length?: number | undefined
  status: 'streaming' | 'waiting' | 'running' | 'completed' | 'error'
  failure?: CallFailure | undefined
}
