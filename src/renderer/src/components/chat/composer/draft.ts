/** A message that is being written. */
import type { ImageAttachment } from '../../../lib/agent/pending-messages.ts'

export interface Draft {
  text: string
  /** Pasted texts that follow `text`. In the field, a megabyte would take seconds to lay out, again with every key. */
  longTexts: string[]
  images: ImageAttachment[]
  /** The name of the skill that the message asks for. */
  skill: string | null
}

export const EMPTY_DRAFT: Draft = { text: '', longTexts: [], images: [], skill: null }

export function isEmptyDraft({ text, longTexts, images, skill }: Draft): boolean {
  return !text && !longTexts.length && !images.length && !skill
}

export function hasContent({ text, longTexts, images }: Draft): boolean {
  return text.trim() !== '' || longTexts.length > 0 || images.length > 0
}

export function joinDrafts(first: Draft, second: Draft): Draft {
  return {
    text: [first.text, second.text].filter(Boolean).join('\n'),
    longTexts: [...first.longTexts, ...second.longTexts],
    images: [...first.images, ...second.images],
    skill: first.skill ?? second.skill,
  }
}
