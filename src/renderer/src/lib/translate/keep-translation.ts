import { type TranslationTexts, useTranslateStore } from '../../stores/translate-store.ts'

const KEY = 'zenthari-translation'

interface Kept {
  agentMode: boolean
  texts: TranslationTexts
}

/** A start step: what stands on the translation page is still there after a reload of the window. */
export function keepTranslation(): () => void {
  const kept: Kept | null = JSON.parse(sessionStorage.getItem(KEY) ?? 'null')
  sessionStorage.removeItem(KEY)
  if (kept) {
    const { setAgentMode, setTexts } = useTranslateStore.getState()
    setAgentMode(kept.agentMode)
    setTexts(kept.texts)
  }
  const keep = () => {
    const { isTranslating, ...state } = useTranslateStore.getState()
    const { sourceText, selectedFile, translatedText, agentSteps, agentMode } = state
    if (!sourceText && !translatedText) return
    // The page that comes next does not go on with it.
    const outcome = isTranslating ? { how: 'stopped' as const } : state.outcome
    const texts = { sourceText, selectedFile, translatedText, agentSteps, outcome }
    sessionStorage.setItem(KEY, JSON.stringify({ agentMode, texts } satisfies Kept))
  }
  addEventListener('pagehide', keep)
  return () => removeEventListener('pagehide', keep)
}
