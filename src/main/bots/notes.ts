/** In the text of a message, what somebody has sent beside it and no agent gets: none shall answer as if there were nothing. */

export const noteFile = (name = 'unnamed') => `[User sent a file that cannot be opened here: ${name}]`

export const notePlace = (...place: (string | number | undefined)[]) =>
  `[User shared a place: ${place.filter(Boolean).join(', ')}]`

/** Some platforms give their bots recordings in a form that neither browsers nor speech services know. */
export const UNHEARD_VOICE =
  '[User sent a voice message, which cannot be heard here. Only texts and pictures can be read: say so.]'

/** What stands in a quoted message, of which some platforms tell their bots nothing. */
export const describeQuoted = (words: string | undefined, hasPicture: boolean): string =>
  words || (hasPicture ? '[A picture]' : '[This platform does not show bots what stands there]')

/** The text with what was sent beside it. */
export const joinText = (...parts: (string | undefined)[]) => parts.filter((part) => part?.trim()).join('\n')
