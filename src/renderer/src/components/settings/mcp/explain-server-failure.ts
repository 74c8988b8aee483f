import type { mcp } from '../../../locales/en/settings/mcp.ts'
import { texts } from '../../../locales/texts.ts'

type Kind = keyof typeof mcp.failure

/** What the host, the system and the servers say of a failure. The first that fits counts. */
const FAILURES: [RegExp, Kind][] = [
  [/requires a command/, 'noCommand'],
  [/requires a URL/, 'noAddress'],
  [/Invalid URL|Protocol ".*" not supported/, 'badAddress'],
  [/exit code (127|9009)\b|is not recognized as|不是内部或外部命令/, 'programMissing'],
  // Of npm and uv.
  [
    /npm (error|ERR!) code (E404|ETARGET|EINVALIDTAGNAME)|not found in the package registry/,
    'packageMissing',
  ],
  [/\bHTTP 404:/, 'wrongPath'],
  [/The proxy .* does not connect|\b407\b/, 'proxyFailed'],
  [/\b40[13]\b|Unauthorized|Forbidden/, 'refused'],
  [/ECONNREFUSED|ENOTFOUND|EAI_AGAIN|EHOSTUNREACH|ENETUNREACH/, 'unreachable'],
  [/did not answer|timed out|ETIMEDOUT/i, 'silent'],
  [/closed the connection/, 'closed'],
]

/** Their own words would say the same once more, and less clearly. */
const SELF_EVIDENT: Kind[] = ['noCommand', 'noAddress', 'badAddress', 'closed']

/** What keeps a server from being connected: a sentence that says what to do, and the words of those who know more. */
export function explainServerFailure(error: string): { sentence?: string; details?: string } {
  const kind = FAILURES.find(([pattern]) => pattern.test(error))?.[1]
  if (!kind) return { details: error }
  const sentence = texts.t(`mcp.failure.${kind}`, { ns: 'settings' })
  return SELF_EVIDENT.includes(kind) ? { sentence } : { sentence, details: error }
}
