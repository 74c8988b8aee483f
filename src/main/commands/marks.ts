/**
 * Every command gets a mark in its environment, which whatever it starts inherits. So a process is found even when it has
 * left the command's session and its parents are gone. A command of an application that was itself started by a command
 * carries the marks of both.
 */
import { randomBytes } from 'node:crypto'

const NAME = 'ZENTHARI_COMMAND'

/** Part of the mark of every command that this host starts. */
export const HOST_MARK = randomBytes(9).toString('hex')

let commands = 0

export function markCommand(environment: NodeJS.ProcessEnv) {
  const mark = `${HOST_MARK}-${++commands};`
  return { mark, env: { ...environment, [NAME]: (environment[NAME] ?? '') + mark } }
}
