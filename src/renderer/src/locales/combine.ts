/** Parts that come from elsewhere, put together with the signs of the user's language. */
import { texts } from './texts.ts'

/** "Theme: Dark". Without a value only "Theme: ", for callers that draw the value themselves. */
export const withValue = (name: string, value = ''): string => texts.t('combined.value', { name, value })

/** A text with a detail in brackets behind it, such as a reason in somebody else's words. */
export const withNote = (text: string, note: string | undefined): string =>
  note ? texts.t('combined.note', { text, note }) : text

/** "12,840" */
export const formatNumber = (number: number): string => number.toLocaleString(texts.language)
