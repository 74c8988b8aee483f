import type { CutOff } from '../../base/api/messages.ts'
import type { Language } from './languages.ts'

/** Parts of the source text that the translation lacks: `missing` of `count`. */
export interface TranslationGap {
  what: 'headings' | 'rows' | 'codeBlocks'
  missing: number
  count: number
  first?: string
}

/** How the last translation has ended. */
export type TranslationOutcome =
  /** `said` is what the agent has written at the end in place of saying that it is done. */
  (
    | { how: 'finished'; model: string; said?: string }
    /** The model says that it is done, but there is far less text than before. */
    | { how: 'tooShort' }
    | { how: 'gap'; gap: TranslationGap }
    /** Source and target are the same, so that there was nothing to translate. */
    | { how: 'sameLanguage' }
    | { how: 'stopped' }
    /** The text broke off before its end; "part" when the agent was at one of its parts. */
    | { how: 'cutOff'; reason: CutOff | 'part' }
    /** The agent was not done when it had used up its rounds. */
    | { how: 'tooManyRounds'; count: number }
    | { how: 'failed'; reason: string }
  ) & {
    /**
     * Set when this translation has brought no text, so that the one before it is still there: all of it, or the part that
     * there was.
     */
    textBefore?: 'whole' | 'part' | undefined
    /** What the text on the page is a translation of. */
    source?: TranslationSource | undefined
  }

export interface TranslationSource {
  text: string
  targetLanguage: Language
}

/** Whether the text on the page is a whole translation, by how the last one has ended. */
export function isWhole(outcome: TranslationOutcome | null): boolean {
  if (outcome?.textBefore) return outcome.textBefore === 'whole'
  return !outcome || outcome.how === 'finished' || outcome.how === 'sameLanguage'
}
