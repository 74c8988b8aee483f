/** What a shell call has given so far: the bare output while it runs, a record once it has ended. */
import type { TFunction } from 'i18next'
import type { CommandResult } from '#shared/services/command-operations.ts'
import { withoutControls } from '#shared/without-controls.ts'
import { formatElapsed } from '../format-elapsed.ts'
import { parseJson } from './parse-output.ts'

export interface ShellResult {
  text: string
  exitCode?: number | undefined
  /** Set for a command that goes on in the background. */
  processId?: string | undefined
}

type ResultRecord = Partial<CommandResult> & { output?: string; processId?: unknown; note?: string }

const TEXTS = ['stdout', 'output', 'stderr', 'error', 'note'] as const

/** Checks the types as well, since a running command may itself print JSON with these names. */
function isRecord(value: unknown): value is ResultRecord {
  if (typeof value !== 'object' || value === null) return false
  const record = value as ResultRecord
  return (
    ['stdout', 'output', 'exitCode', 'processId'].some((key) => Object.hasOwn(record, key)) &&
    TEXTS.every((key) => typeof (record[key] ?? '') === 'string')
  )
}

export function readShellResult(output: string): ShellResult {
  const record = parseJson(output)
  if (!isRecord(record)) return { text: output }
  const { stdout, stderr, error, note, exitCode, processId } = record
  // The note of a background command tells the model how to go on with it, and is not meant for the user.
  const parts = [stdout ?? record.output, stderr, error, note && !processId ? `[${note}]` : undefined]
  return {
    text: parts
      .filter((part) => part)
      .map(withoutLastBreak)
      .join('\n'),
    exitCode,
    processId: processId ? String(processId) : undefined,
  }
}

const withoutLastBreak = (text = '') => text.replace(/\n$/, '')

/** Drops the last line break, which begins no further line. */
export const toPlainText = (printed: string) => withoutLastBreak(withoutControls(printed))

/** The note with which the host tells the model who or what has ended a command. */
const STOPPED = /\[Stopped(?: by the user|: it ran longer than (\d+) ms)\]$/

/** Puts the note about a command's end into the user's language. */
export const translateStop = (text: string, t: TFunction<'chat'>): string =>
  text.replace(STOPPED, (_note, limit?: string) =>
    limit
      ? `[${t('toolCall.ranTooLong', { time: formatElapsed(Number(limit)) })}]`
      : `[${t('toolCall.failure.stopped')}]`,
  )
