/** The fields of a server as its editor shows them, one text each, and what is stored of such a text. */
import type { McpServerPatch } from '#shared/services/mcp.ts'

export type FieldName = 'name' | 'description' | 'command' | 'args' | 'cwd' | 'env' | 'url' | 'headers'

/** Of a stored server, or of one with edits that are still to be stored. */
export function toText(server: McpServerPatch, field: FieldName): string {
  if (field === 'args') return (server.args ?? []).join(' ')
  if (field === 'env') return joinPairs(server.env, '=')
  if (field === 'headers') return joinPairs(server.headers, ': ')
  return server[field] ?? ''
}

export function toPatch(field: FieldName, text: string): McpServerPatch {
  if (field === 'args') return { args: text.split(/\s+/).filter(Boolean) }
  if (field === 'cwd') return { cwd: text || null }
  if (field === 'env') return { env: splitPairs(text, '=') }
  if (field === 'headers') return { headers: splitPairs(text, ':') }
  return { [field]: text }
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
