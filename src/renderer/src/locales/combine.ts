/** Parts that come from elsewhere, put together with the signs of the user's language. */
import { texts } from './texts.ts'

/** "Theme: Dark". Without a value the beginning alone, for one that is drawn in a way of its own. */
export const withValue = (name: string, value = ''): string => texts.t('combined.value', { name, value })

/** What is said, and in brackets a detail of it, such as the reason in somebody else's words. */
export const withNote = (text: string, note: string | undefined): string =>
  note ? texts.t('combined.note', { text, note }) : text

/** "12,840" */
export const formatNumber = (number: number): string => number.toLocaleString(texts.language)
