/** Makes one word of the text, whatever it holds, for a command line of any Unix shell. */
export const quoteForShell = (text: string): string => `'${text.replaceAll("'", `'\\''`)}'`
