/** Replaces or clears the texts of the translation page, which the user can undo for a while. */
import { toast } from 'sonner'
import { texts } from '../../locales/texts.ts'
import { type TranslationTexts, useTranslateStore } from '../../stores/translate-store.ts'

const UNDO_MS = 8000

/**
 * Replaces texts and offers to undo it. The undo can itself be undone, since it may replace texts that were typed meanwhile.
 */
export function replaceTexts(next: Partial<TranslationTexts>, message: 'textCleared' | 'textReplaced'): void {
  const state = useTranslateStore.getState()
  const before = Object.fromEntries(
    Object.keys(next).map((key) => [key, state[key as keyof TranslationTexts]]),
  ) as Partial<TranslationTexts>
  state.setTexts(next)
  if (before.sourceText?.trim() || before.translatedText?.trim()) offerUndo(message, () => bringBack(before))
}

export function offerUndo(message: 'textCleared' | 'textReplaced', onClick: () => void): void {
  const action = { label: texts.t('action.undo'), onClick }
  toast(texts.t(`translatePage.${message}`, { ns: 'layout' }), { duration: UNDO_MS, action })
}

function bringBack(before: Partial<TranslationTexts>): void {
  const { isTranslating } = useTranslateStore.getState()
  const { sourceText = '', selectedFile = null } = before
  // A translation that is under way by now goes on: only the source text and its file are brought back.
  replaceTexts(isTranslating ? { sourceText, selectedFile } : before, 'textReplaced')
}
