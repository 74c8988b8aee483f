import { en } from '../../../locales/en.ts'
import { zh } from '../../../locales/zh.ts'
import type { PromptRun } from './prompt-run.ts'

/** Whoever tells the user what to press calls it as the window does. */
export const windowTexts = ({ language }: Pick<PromptRun, 'language'>): typeof en =>
  language === 'zh' ? zh : en
