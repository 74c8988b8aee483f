/**
 * What stands on the translation page. It outlives the page, so that a translation goes on while another one is open, and
 * a reload, but not the window.
 */
import { create } from 'zustand'
import type { TranslationRound } from './translate/agent-steps.ts'
import { type Languages, swap } from './translate/languages.ts'
import type { TranslationOutcome } from './translate/outcome.ts'

/** All that the user could lose by replacing or clearing it. */
export interface TranslationTexts {
  sourceText: string
  /** The document that the source text was taken from. */
  selectedFile: { path: string; name: string } | null
  translatedText: string
  agentSteps: TranslationRound[]
  outcome: TranslationOutcome | null
}

export interface TranslateState extends Languages, TranslationTexts {
  isTranslating: boolean
  /** In place of the model that translates by default. */
  overrideModel: { providerId: string; modelId: string } | null
  agentMode: boolean
}

interface TranslateActions {
  setLanguages(languages: Partial<Languages>): void
  swapLanguages(): void
  setSourceText(sourceText: string): void
  clearSelectedFile(): void
  setOverrideModel(overrideModel: TranslateState['overrideModel']): void
  setAgentMode(agentMode: boolean): void
  setTexts(texts: Partial<TranslationTexts>): void
  beginTranslation(): void
  endTranslation(result: Pick<TranslationTexts, 'translatedText' | 'outcome'>): void
}

export const NO_TEXTS: TranslationTexts = {
  sourceText: '',
  selectedFile: null,
  translatedText: '',
  agentSteps: [],
  outcome: null,
}

export const useTranslateStore = create<TranslateState & TranslateActions>()((set) => ({
  ...NO_TEXTS,
  sourceLanguage: 'auto',
  targetLanguage: 'en',
  isTranslating: false,
  overrideModel: null,
  agentMode: false,

  setLanguages: (languages) => set(languages),
  swapLanguages: () => set(swap),
  setSourceText: (sourceText) => set({ sourceText }),
  clearSelectedFile: () => set({ selectedFile: null }),
  setOverrideModel: (overrideModel) => set({ overrideModel }),
  setAgentMode: (agentMode) =>
    set((state) => {
      if (state.agentMode === agentMode) return state
      // The steps of an agent that is still at work are kept, since the user may go back to its mode and follow it again.
      return state.isTranslating ? { agentMode } : { agentMode, agentSteps: [] }
    }),
  setTexts: (texts) => set(texts),
  beginTranslation: () => set({ isTranslating: true, translatedText: '', agentSteps: [], outcome: null }),
  endTranslation: (result) => set({ ...result, isTranslating: false }),
}))
