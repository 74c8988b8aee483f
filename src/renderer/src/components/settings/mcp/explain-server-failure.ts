import type { Failed } from '#shared/answers.ts'
import { isKey } from '../../../base/is-key.ts'
import { en } from '../../../locales/en.ts'
import { texts } from '../../../locales/texts.ts'

type Kind = keyof typeof en.settings.mcp.failure

/**
 * Words of programs and servers that show why a connection failed, for when the host knows no reason. The first match
 * counts.
 */
const SAID: [RegExp, Kind][] = [
  [/is not recognized as|不是内部或外部命令/, 'programMissing'],
  // What npm and uv say of a package that does not exist.
  [
    /npm (error|ERR!) code (E404|ETARGET|EINVALIDTAGNAME)|not found in the package registry/,
    'packageMissing',
  ],
  [/\b40[13]\b|Unauthorized|Forbidden/, 'refused'],
  [/ECONNREFUSED|ENOTFOUND|EAI_AGAIN|EHOSTUNREACH|ENETUNREACH/, 'unreachable'],
  [/timed out|ETIMEDOUT/i, 'silent'],
]

/** For these kinds of failure the original error is left out: it would only repeat our sentence, less clearly. */
const SELF_EVIDENT: Kind[] = ['noCommand', 'noAddress', 'badAddress', 'wrongPath', 'closed']

/** Why a server could not be connected: a sentence that says what to do, and the original error where it tells more. */
export function explainServerFailure({ error, words }: Failed): { sentence?: string; details?: string } {
  const reason = words?.reason
  const kind = isKey(en.settings.mcp.failure, reason)
    ? reason
    : SAID.find(([pattern]) => pattern.test(error))?.[1]
  if (!kind) return { details: error }
  const sentence = texts.t(`mcp.failure.${kind}`, { ns: 'settings' })
  return SELF_EVIDENT.includes(kind) ? { sentence } : { sentence, details: error }
}
