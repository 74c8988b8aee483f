/** For the system's shell, which finds the program in PATH, `npx.cmd` on Windows included. */
export function toCommandLine(command: string, args: string[]): string {
  if (process.platform === 'win32') return [command, ...args].map(quoteForWindows).join(' ')
  // The shell gives way to the program, so that nothing stands between the two ends of the connection.
  return `exec ${[command, ...args].map(quoteForShell).join(' ')}`
}

const quoteForShell = (text: string) => `'${text.replaceAll("'", `'\\''`)}'`

function quoteForWindows(text: string): string {
  if (text && !/[\s"&|<>^()]/.test(text)) return text
  // Backslashes count only in front of a quote.
  return `"${text.replace(/(\\*)"/g, '$1$1\\"').replace(/(\\+)$/, '$1$1')}"`
}
