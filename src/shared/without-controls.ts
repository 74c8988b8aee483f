const ESCAPE_SEQUENCES =
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for
  /\u001B(?:\[[0-?]*[ -/]*[@-~]|\][^\u0007\u001B]*(?:\u0007|\u001B\\)|[ -/]*[0-Z\\^-~])/g
/** Manual pages print bold letters twice, and underlined ones over a line. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: likewise
const PRINTED_OVER = /(?<=^|[\n\u0008])([^\n\u0008]+)(\u0008+)(?=[^\n\u0008])/g
/**
 * A progress bar draws itself again and again over the same line. A single return draws over nothing: it may end the last
 * column of a table with Windows' line ends, which a command prints first.
 */
const OVERWRITTEN = /(?<=^|\n)[^\n]*\r[^\r\n][^\n]*\r(?=[^\r\n])/g

/** What a command has printed, as a terminal would leave it on the screen, without its colours. */
export const withoutControls = (printed: string) =>
  printed
    .replace(ESCAPE_SEQUENCES, '')
    .replace(PRINTED_OVER, (_all, text: string, back: string) => text.slice(0, -back.length))
    .replace(OVERWRITTEN, '')
