/** What a shell call has given so far: the bare output while it runs, a record once it has ended. */
import type { CommandResult } from '#shared/services/shell.ts'
import { parseJson } from './parse-output.ts'

export interface ShellResult {
  text: string
  exitCode?: number | undefined
  /** Of a command that goes on in the background. */
  processId?: string | undefined
}

type ResultRecord = Partial<CommandResult> & { output?: string; processId?: unknown; note?: string }

export function readShellResult(output: string): ShellResult {
  const record = parseJson(output) as ResultRecord | undefined
  const isRecord =
    typeof record === 'object' &&
    ['stdout', 'output', 'exitCode', 'processId'].some((key) => Object.hasOwn(record, key))
  if (!isRecord) return { text: output }
  const { stdout, stderr, error, note, exitCode, processId } = record
  const said = stdout ?? record.output ?? ''
  const parts = [said, stderr, error, note && `[${note}]`].filter((part, index) => !index || part)
  return {
    text: parts.length > 1 ? parts.join('\n') : said,
    exitCode,
    processId: processId ? String(processId) : undefined,
  }
}

// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for
const ESCAPE_SEQUENCES = /\u001B(?:\[[\d;?]*[ -/]*[@-~]|\][^\u0007\u001B]*(?:\u0007|\u001B\\)|[@-Z\\^_])/g
/** A progress bar draws itself again and again over the same line. */
const OVERWRITTEN = /(?<=^|\n)[^\n]*\r(?=[^\n])/g

/** As a terminal would leave it on the screen, without its colours. */
export function toPlainText(printed: string): string {
  return printed.replace(ESCAPE_SEQUENCES, '').replace(OVERWRITTEN, '')
}
