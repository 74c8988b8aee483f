/** For a command line of any Unix shell: one word, whatever it holds. */
export const quoteForShell = (text: string): string => `'${text.replaceAll("'", `'\\''`)}'`
