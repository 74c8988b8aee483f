import { en } from '../../../locales/en.ts'
import { zh } from '../../../locales/zh.ts'
import type { PromptRun } from './prompt-run.ts'

/** The texts of the window, so that an agent calls a button by the name that the user sees. */
export const windowTexts = ({ language }: Pick<PromptRun, 'language'>): typeof en =>
  language === 'zh' ? zh : en
