/*
 * Translates a palette text at the call, without needing a React hook.
 */
import type { commandPalette } from '../../locales/en/layout/command-palette.ts'
import { texts } from '../../locales/texts.ts'

export const paletteText = (key: keyof typeof commandPalette) =>
  texts.t(`commandPalette.${key}`, { ns: 'layout' })
