// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for
const ESCAPE_SEQUENCES = /\u001B(?:\[[\d;?]*[ -/]*[@-~]|\][^\u0007\u001B]*(?:\u0007|\u001B\\)|[@-Z\\^_])/g
/** A progress bar draws itself again and again over the same line. */
const OVERWRITTEN = /(?<=^|\n)[^\n]*\r(?=[^\n])/g

/** What a command has printed, as a terminal would leave it on the screen, without its colours. */
export const withoutControls = (printed: string) =>
  printed.replace(ESCAPE_SEQUENCES, '').replace(OVERWRITTEN, '')
