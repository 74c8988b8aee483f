/**
 * The texts of the screens, in the language of the settings. Components use `useTranslation`, which draws them
 * again when the language changes; other code uses `texts.t` and names the namespace in each call.
 */
import { createInstance, type I18nFormatModule } from 'i18next'
import { initReactI18next } from 'react-i18next'
import { type AppSettings, useSettingsStore } from '../stores/settings-store.ts'
import { enAgent } from './en/agent.ts'
import { enChat } from './en/chat.ts'
import { enCommon } from './en/common.ts'
import { enDialogs } from './en/dialogs.ts'
import { enLayout } from './en/layout.ts'
import { enSettings } from './en/settings.ts'
import { enSsh } from './en/ssh.ts'
import { enTavrin } from './en/tavrin.ts'
import { fillText } from './fill.ts'
import { zhAgent } from './zh/agent.ts'
import { zhChat } from './zh/chat.ts'
import { zhCommon } from './zh/common.ts'
import { zhDialogs } from './zh/dialogs.ts'
import { zhLayout } from './zh/layout.ts'
import { zhSettings } from './zh/settings.ts'
import { zhSsh } from './zh/ssh.ts'
import { zhTavrin } from './zh/tavrin.ts'

const en = {
  common: enCommon,
  layout: enLayout,
  chat: enChat,
  settings: enSettings,
  tavrin: enTavrin,
  agent: enAgent,
  ssh: enSsh,
  dialogs: enDialogs,
}

const zh: typeof en = {
  common: zhCommon,
  layout: zhLayout,
  chat: zhChat,
  settings: zhSettings,
  tavrin: zhTavrin,
  agent: zhAgent,
  ssh: zhSsh,
  dialogs: zhDialogs,
}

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
