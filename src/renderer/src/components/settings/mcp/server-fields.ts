/** The fields of a server as its editor shows them, one text each, and what is stored of such a text. */
import type { McpServerPatch } from '#shared/services/mcp.ts'

export type FieldName = 'name' | 'description' | 'command' | 'args' | 'cwd' | 'env' | 'url' | 'headers'

/** Of a stored server, or of one with edits that are still to be stored. */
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

const splitArguments = (text: string): string[] =>
  [...text.matchAll(ARGUMENT)].map(({ 0: whole, groups }) => groups?.double ?? groups?.single ?? whole)

function quoteArgument(argument: string): string {
  if (argument && !/\s|^(["']).*\1$/s.test(argument)) return argument
  return argument.includes('"') ? `'${argument}'` : `"${argument}"`
}

function joinPairs(pairs: Record<string, string> | null | undefined, sign: string): string {
  return Object.entries(pairs ?? {})
    .map(([name, value]) => name + sign + value)
    .join('\n')
}

/** One in each line; the value may hold the sign again. Null when there is none. */
function splitPairs(text: string, sign: string): Record<string, string> | null {
  const pairs = text.split('\n').flatMap((line) => {
    const place = line.indexOf(sign)
    const name = line.slice(0, Math.max(0, place)).trim()
    return name ? [[name, line.slice(place + 1).trim()]] : []
  })
  return pairs.length ? Object.fromEntries(pairs) : null
}
