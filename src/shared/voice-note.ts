/** Stands in the text of a chat's message where somebody has spoken, until it is known what was said. */
export const VOICE_NOTE = '[User sent an audio message]'
