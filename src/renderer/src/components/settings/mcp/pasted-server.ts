/**
 * The README of a server shows its settings as a block of JSON for another program's file, or as a command line. Users paste
 * either into the field Command or Address; here it is spread over the fields that it belongs to.
 */
import type { McpServerPatch } from '#shared/services/mcp.ts'
import { isObject, type JsonObject } from '../../../base/api/wire-json.ts'
import { readJson } from './loose-json.ts'
import { type FieldName, findOddLine, toPatch, toText } from './server-fields.ts'

type Texts = Partial<Record<FieldName, string>>

/** Reads a block of JSON that describes exactly one server. */
export function readBlock(field: FieldName, text: string): McpServerPatch | undefined {
  const [server, ...others] = ['command', 'args', 'url'].includes(field) ? findServers(readJson(text)) : []
  // In the field for arguments, JSON with an address is meant for the program, and describes no server.
  if (!server || others.length || (field === 'args' && !server.command)) return undefined
  const { command, args, env, cwd, url, headers, type } = server
  const remote = type === 'sse' ? 'sse' : 'streamable-http'
  return {
    transport: isText(command) ? 'stdio' : remote,
    ...(isText(command) && { command }),
    ...(Array.isArray(args) && { args: args.map(String) }),
    ...(isText(cwd) && { cwd }),
    ...(isText(url) && { url }),
    ...(isObject(env) && { env: toPairs(env) }),
    ...(isObject(headers) && { headers: toPairs(headers) }),
  }
}

const isText = (value: unknown) => typeof value === 'string'
const toPairs = (values: JsonObject) =>
  Object.fromEntries(Object.entries(values).map(([name, value]) => [name, String(value)]))

function findServers(block: unknown): JsonObject[] {
  if (!isObject(block)) return []
  return isText(block.command) || isText(block.url) ? [block] : Object.values(block).flatMap(findServers)
}

/** The path of a program whose folder has a blank in its name, as in `C:\Program Files\app.exe`, is no command line. */
const PATH_WITH_BLANK = /^[^\s"']*[\\/]\S*\s+(?!-\S|\/|[a-z]:)/i
const VARIABLE = /^\w+=/

/** Splits a pasted command line: what follows the program goes to the arguments, what stands before it to the variables. */
export function splitCommandLine({ command = '', args = '', env = '' }: Texts): McpServerPatch | undefined {
  const isLine = !PATH_WITH_BLANK.test(command) && !findOddLine('command', command)
  const all = isLine ? (toPatch('args', command).args ?? []) : []
  // In `env KEY=… program` the keys go to the variables, since arguments are not kept secret.
  const words = all[0] === 'env' ? all.slice(1) : all
  const start = words.findIndex((word) => !VARIABLE.test(word))
  const program = words[start]
  if (!program || program === command.trim()) return undefined
  return {
    command: program,
    args: [...words.slice(start + 1), ...(toPatch('args', args).args ?? [])],
    ...(start > 0 && toPatch('env', [...words.slice(0, start), env].join('\n'))),
  }
}

const FIELDS = ['command', 'args', 'cwd', 'env', 'url', 'headers'] as const

export const toTexts = (patch: McpServerPatch): Texts =>
  Object.fromEntries(FIELDS.filter((field) => field in patch).map((field) => [field, toText(patch, field)]))
