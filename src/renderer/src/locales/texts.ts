/**
 * The texts of the screens, in the language of the settings. Components use `useTranslation`, which draws them
 * again when the language changes; other code uses `texts.t` and names the namespace in each call.
 */
import { createInstance, type I18nFormatModule } from 'i18next'
import { initReactI18next } from 'react-i18next'
import { type AppSettings, useSettingsStore } from '../stores/settings-store.ts'
import { en } from './en.ts'
import { fillText } from './fill.ts'
import { zh } from './zh.ts'

declare module 'i18next' {
  interface CustomTypeOptions {
    defaultNS: 'common'
    resources: typeof en
    // The texts are plain strings to the type checker; reading their placeholders would only cost time.
    parseInterpolation: false
  }
}

/** Replaces the library's own filling, and with it plural forms, escaping and nested keys. */
const format: I18nFormatModule = {
  type: 'i18nFormat',
  handleAsObject: true,
  addLookupKeys: (keys: string[]) => keys,
  parse: (text: string, values: Record<string, unknown>) => fillText(text, values),
}

/** The settings arrive a moment after the first screen, which would otherwise show the wrong language. */
const LAST_LANGUAGE = 'zenthari-language'
const settings = useSettingsStore.persist

export const texts = createInstance()

void texts
  .use(initReactI18next)
  .use(format)
  .init({
    resources: { en, zh },
    lng:
      (!settings.hasHydrated() && localStorage.getItem(LAST_LANGUAGE)) ||
      useSettingsStore.getState().language,
    fallbackLng: 'en',
    defaultNS: 'common',
    initAsync: false,
  })

settings.onFinishHydration(speak)
useSettingsStore.subscribe((state, previous) => state.language !== previous.language && speak(state))

function speak({ language }: AppSettings) {
  if (language !== texts.language) void texts.changeLanguage(language)
}

texts.on('languageChanged', noteLanguage)
noteLanguage(texts.language)

function noteLanguage(language: string) {
  localStorage.setItem(LAST_LANGUAGE, language)
  if (globalThis.document) document.documentElement.lang = language
}
