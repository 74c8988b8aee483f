/** Between which languages texts are translated, by the names that models know them by. */
export const LANGUAGE_NAMES = {
  zh: 'Chinese',
  en: 'English',
  ja: 'Japanese',
  ko: 'Korean',
  fr: 'French',
  de: 'German',
  es: 'Spanish',
  pt: 'Portuguese',
  ru: 'Russian',
  ar: 'Arabic',
}

export type Language = keyof typeof LANGUAGE_NAMES

export const LANGUAGES = Object.keys(LANGUAGE_NAMES) as Language[]

export interface Languages {
  /** "auto" leaves it to the model to find out. */
  sourceLanguage: Language | 'auto'
  targetLanguage: Language
}

/** Nobody translates into a language that is yet to be found out, so another one takes its place. */
export function swap({ sourceLanguage, targetLanguage }: Languages): Languages {
  const isKnown = sourceLanguage !== 'auto'
  const other = targetLanguage === 'en' ? 'zh' : 'en'
  return { sourceLanguage: targetLanguage, targetLanguage: isKnown ? sourceLanguage : other }
}
