/**
 * Notes that stand in a message's text for what no agent gets, such as files. Without them, the agent would answer as if
 * there were nothing.
 */

export const noteFile = (name = 'unnamed') => `[User sent a file that cannot be opened here: ${name}]`

export const notePlace = (...place: (string | number | undefined)[]) =>
  `[User shared a place: ${place.filter(Boolean).join(', ')}]`

/** Some platforms give their bots recordings in a form that neither browsers nor speech services know. */
export const UNHEARD_VOICE =
  '[User sent a voice message, which cannot be heard here. Only texts and pictures can be read: say so.]'

/** The words of a quoted message, which some platforms do not tell their bots. */
export const describeQuoted = (words: string | undefined, hasPicture: boolean): string =>
  words || (hasPicture ? '[A picture]' : '[This platform does not show bots what stands there]')

/** Puts the text and the notes about what was sent with it on lines of their own. */
export const joinText = (...parts: (string | undefined)[]) => parts.filter((part) => part?.trim()).join('\n')
