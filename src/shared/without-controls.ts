const ESCAPE_SEQUENCES =
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for
  /\u001B(?:\[[0-?]*[ -/]*[@-~]|\][^\u0007\u001B]*(?:\u0007|\u001B\\)|[ -/]*[0-Z\\^-~])/g
/** A progress bar draws itself again and again over the same line. */
const OVERWRITTEN = /(?<=^|\n)[^\n]*\r(?=[^\r\n])/g

/** What a command has printed, as a terminal would leave it on the screen, without its colours. */
export const withoutControls = (printed: string) =>
  printed.replace(ESCAPE_SEQUENCES, '').replace(OVERWRITTEN, '')
