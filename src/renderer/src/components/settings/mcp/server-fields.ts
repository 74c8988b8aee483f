/** Turns the stored settings of a server into the texts of its editor's fields, and back. */
import type { McpServerPatch } from '#shared/services/mcp.ts'
import { isObject, objectOf } from '../../../base/api/wire-json.ts'
import { readJson } from './loose-json.ts'

export type FieldName = 'name' | 'description' | 'command' | 'args' | 'cwd' | 'env' | 'url' | 'headers'

/** The text of a field, for a stored server or for edits that are still to be stored. */
export function toText(server: McpServerPatch, field: FieldName): string {
  if (field === 'args') return (server.args ?? []).map(quoteArgument).join(' ')
  if (field === 'env') return joinPairs(server.env, '=')
  if (field === 'headers') return joinPairs(server.headers, ': ')
  return server[field] ?? ''
}

export function toPatch(field: FieldName, text: string): McpServerPatch {
  if (field === 'args') return { args: splitArguments(text) }
  if (field === 'cwd') return { cwd: text || null }
  if (field === 'env') return { env: splitPairs(text, '=') }
  if (field === 'headers') return { headers: splitPairs(text, ':') }
  return { [field]: text }
}

/** Quotes count only around a whole argument, since those within one are often JSON. */
const ARGUMENT = /(?<!\S)(?:"(?<double>[^"]*)"|'(?<single>[^']*)')(?!\S)|\S+/g
/** Arguments that were pasted as a JSON list, with or without its brackets. */
const LIST = /^\s*(\[\s*["']|"args"|"[^"]*"\s*,|'[^']*'\s*,)/

function splitArguments(text: string): string[] {
  const json = LIST.test(text) ? readJson(text) : undefined
  const list = [objectOf(json).args ?? json].flat()
  if (list.every(isPlain)) return list.map(String)
  return [...text.matchAll(ARGUMENT)].map(({ 0: whole, groups }) => groups?.double ?? groups?.single ?? whole)
}

function quoteArgument(argument: string): string {
  if (argument && !/\s|^(["']).*\1$|^\[\s*["']/s.test(argument)) return argument
  return argument.includes('"') ? `'${argument}'` : `"${argument}"`
}

/** Writes one pair per line. A pair that could not be read back so, such as a key of several lines, is written as JSON. */
const joinPairs = (pairs: Record<string, string> | null | undefined, sign: string): string =>
  Object.entries(pairs ?? {})
    .map(([name, value]) => {
      if (!name) return value
      const line = name + sign + value
      return splitPairs(line, sign.trim())?.[name] === value ? line : JSON.stringify({ [name]: value })
    })
    .join('\n')

/** Reads pairs, one per line or as JSON. Other lines are kept under an empty name. Null when there is nothing. */
function splitPairs(text: string, sign: string): Record<string, string> | null {
  const pairs = new Map(readJsonPairs(text))
  for (const line of pairs.size ? [] : text.split('\n').map((line) => line.trim())) {
    const found = readJsonPairs(line) ?? readPair(line, sign) ?? readPair(line, ':')
    for (const [name, value] of found ?? []) pairs.set(name, value)
    if (line && !found) pairs.set('', [pairs.get('') ?? [], line].flat().join('\n'))
  }
  return pairs.size ? Object.fromEntries(pairs) : null
}

function readJsonPairs(text: string): [string, string][] | undefined {
  const json = objectOf(readJson(text))
  const pairs = Object.entries([json.env, json.headers].find(isObject) ?? json)
  const isRead = pairs.length > 0 && pairs.every(([name, value]) => name && isPlain(value))
  return isRead ? pairs.map(([name, value]) => [name, String(value)]) : undefined
}

/**
 * Splits a line at its first `sign`, since the value may hold further ones. In a shell, values often have quotes around
 * them.
 */
function readPair(line: string, sign: string): [string, string][] | undefined {
  const place = Math.max(0, line.indexOf(sign))
  const name = line.slice(0, place).replace(/^export /, '')
  const value = line.slice(place + 1).trim()
  return /^(?![\w-]+:)[^\s"'{},]+\s*$/.test(name)
    ? [[name.trim(), value.replace(/^(["'])(.*)\1$/, '$2')]]
    : undefined
}

const isPlain = (value: unknown) => ['string', 'number', 'boolean'].includes(typeof value)

/** Finds text that means nothing in its field, such as a block of JSON without its end. It stays, with a note below. */
export function findOddLine(field: FieldName, text: string): string | undefined {
  if (field === 'env' || field === 'headers') {
    const odd = toPatch(field, text)[field]?.[''] ?? ''
    return odd.split('\n').find((line) => line && !line.startsWith('#'))
  }
  // Only JSON at the beginning of a field is out of place. Behind an option, as in `--config {…}`, it is meant for the
  // program.
  const isBlock =
    ['command', 'args', 'url'].includes(field) && /^\s*[{"].*"(command|mcpServers)"\s*:/s.test(text)
  return isBlock ? text.trim() : undefined
}
