import type { Failed } from '#shared/answers.ts'
import { isKey } from '../../../base/is-key.ts'
import { en } from '../../../locales/en.ts'
import { texts } from '../../../locales/texts.ts'

type Kind = keyof typeof en.settings.mcp.failure

/** What programs and servers say where the host knows no reason. The first that fits counts. */
const SAID: [RegExp, Kind][] = [
  [/is not recognized as|不是内部或外部命令/, 'programMissing'],
  // Of npm and uv.
  [
    /npm (error|ERR!) code (E404|ETARGET|EINVALIDTAGNAME)|not found in the package registry/,
    'packageMissing',
  ],
  [/\b40[13]\b|Unauthorized|Forbidden/, 'refused'],
  [/ECONNREFUSED|ENOTFOUND|EAI_AGAIN|EHOSTUNREACH|ENETUNREACH/, 'unreachable'],
  [/timed out|ETIMEDOUT/i, 'silent'],
]

/** Their own words would say the same once more, and less clearly. */
const SELF_EVIDENT: Kind[] = ['noCommand', 'noAddress', 'badAddress', 'wrongPath', 'closed']

/** What keeps a server from being connected: a sentence that says what to do, and the words of those who know more. */
export function explainServerFailure({ error, words }: Failed): { sentence?: string; details?: string } {
  const reason = words?.reason
  const kind = isKey(en.settings.mcp.failure, reason)
    ? reason
    : SAID.find(([pattern]) => pattern.test(error))?.[1]
  if (!kind) return { details: error }
  const sentence = texts.t(`mcp.failure.${kind}`, { ns: 'settings' })
  return SELF_EVIDENT.includes(kind) ? { sentence } : { sentence, details: error }
}
