/** What the user replaces or clears can be brought back for a while. */
import { toast } from 'sonner'
import { texts } from '../../locales/texts.ts'
import { type TranslationTexts, useTranslateStore } from '../../stores/translate-store.ts'

const UNDO_MS = 8000

/** Taking it back replaces texts too, perhaps some that were typed since. */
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
  // A translation that has begun since keeps its place.
  replaceTexts(isTranslating ? { sourceText, selectedFile } : before, 'textReplaced')
}
