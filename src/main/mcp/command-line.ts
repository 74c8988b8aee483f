import { quoteForShell } from '#shared/quote-for-shell.ts'

/** For the system's shell, which finds the program in PATH, `npx.cmd` on Windows included. */
export function toCommandLine(command: string, args: string[]): string {
  if (process.platform === 'win32') return [command, ...args].map(quoteForWindows).join(' ')
  // The shell gives way to the program, so that nothing stands between the two ends of the connection.
  return `exec ${[command, ...args].map(quoteForShell).join(' ')}`
}

function quoteForWindows(text: string): string {
  if (text && !/[\s"&|<>^()]/.test(text)) return text
  // Backslashes count only in front of a quote.
  return `"${text.replace(/(\\*)"/g, '$1$1\\"').replace(/(\\+)$/, '$1$1')}"`
}

const NAMED = [
  /^(?<name>[\w-]+)(?:=|:\s*)(?<value>.+)/gs,
  /[?&](?<name>[^=&#]+)=(?<value>[^&#]+)/g,
  // A password in an address, between a user's name and the server's.
  /:\/\/[^:/?#]*:(?<value>[^/?#]+)@/g,
]

/**
 * What a program is given under a name: many servers take their keys as `--token x`, `TOKEN=x`, `Authorization: x` or
 * within an address. A name may come twice, so each has its number in front.
 */
export function readNamedValues(args: string[]): Record<string, string> {
  const values: Record<string, string> = {}
  const add = (name = 'password', value = '') => {
    values[`${Object.keys(values).length} ${name}`] = value
  }
  for (const [index, argument] of args.entries()) {
    if (/^--?[\w-]+$/.test(argument)) add(argument, args[index + 1])
    for (const { groups } of NAMED.flatMap((form) => [...argument.matchAll(form)]))
      add(groups?.name, groups?.value)
  }
  return values
}
