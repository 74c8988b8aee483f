/** The skills server: what the users of one team publish for each other, with all earlier versions. */

import type { MarketPage, SkillFile, SkillVersion } from '#shared/services/skills.ts'
import { failure } from '../failure.ts'
import { findAddress } from './addresses.ts'
import { ask, asList, asNumber, asText, parseJson } from './request.ts'

/**
 * Compared with the hostname of a parsed URL, which keeps the brackets around an IPv6 address,
 * hence "[::1]".
 */
const THIS_MACHINE = ['localhost', '127.0.0.1', '[::1]']
/** The time-out of a question that is asked about many skills, one after the other. */
const SHORT_MS = 5000

interface ServerRequest {
  signal: AbortSignal
  body?: object
  token?: string
  silenceMs?: number
}

/** Answers what the server says, whatever its status: the fields tell whether the request has succeeded. */
async function askServer(path: string, { token, ...request }: ServerRequest) {
  // Throws NO_SERVER when no address is set. The address comes without a slash at its end, so a
  // path can follow directly.
  const address = await findAddress('skillsServerUrl')
  const { protocol, hostname, host } = new URL(address)
  // Only requests with a token are held to https. Over http, a list can still be fetched from any
  // host, but a token goes no further than this machine.
  if (token && protocol !== 'https:' && !THIS_MACHINE.includes(hostname))
    throw new Error(
      `Publishing sends your sign-in, which ${host} would get unprotected. It has to be reached over https.`,
    )
  const headers: Record<string, string> = token ? { Authorization: `Bearer ${token}` } : {}
  // The status is dropped here, so each caller has to look at the fields of the answer. A body
  // turns the request into a POST.
  const { body } = await ask({ ...request, url: `${address}/api/skills${path}`, headers })
  return parseJson(body, host)
}

/**
 * A slash in a name stays part of it: "a/b" becomes "/a%2Fb". The rest is appended as it is, so
 * its variable parts must be encoded beforehand.
 */
const within = (name: string, rest = '') => `/${encodeURIComponent(name)}${rest}`

export async function listShared(
  { offset, limit, query }: { offset: number; limit: number; query: string },
  signal: AbortSignal,
): Promise<MarketPage> {
  const search = new URLSearchParams({
    offset: String(offset),
    limit: String(limit),
    ...(query && { query }),
  })
  const answer = await askServer(`?${search}`, { signal })
  if (!answer.success || !Array.isArray(answer.skills))
    throw new Error(reasonOf(answer, 'The skills could not be listed.'))
  const skills = asList(answer.skills).map((item) => {
    const name = asText(item.name)
    return {
      id: asText(item.id) || name,
      name,
      owner: asText(item.owner) || 'shared',
      repo: name,
      rank: 0,
      downloads: asNumber(item.downloads),
      github: '',
      description: asText(item.description),
    }
  })
  return { total: asNumber(answer.total), skills }
}

/** When a skill was last published; undefined when the server has none of this name. */
export async function findPublishedAt(name: string, signal: AbortSignal): Promise<string | undefined> {
  // A server that stays silent makes this throw, so undefined comes only from an answer that
  // arrived.
  const answer = await askServer(within(name), { signal, silenceMs: SHORT_MS })
  if (!answer.success || !answer.skill) return undefined
  return asText(Object(answer.skill).updated_at)
}

export async function downloadShared(name: string, signal: AbortSignal): Promise<SkillFile[]> {
  const answer = await askServer(within(name, '/download'), { signal })
  // Passing undefined for a refused request makes readFiles throw the server's reason.
  return readFiles(answer.success ? answer : undefined, reasonOf(answer, 'Download failed'))
}

export async function listVersions(name: string, signal: AbortSignal): Promise<SkillVersion[]> {
  const answer = await askServer(within(name, '/versions'), { signal })
  if (!answer.success) throw new Error(reasonOf(answer, 'Failed to get versions'))
  return asList(answer.versions).map((item) => ({
    version: asNumber(item.version),
    description: asText(item.description),
    created_at: asText(item.created_at),
    created_by: asText(item.created_by),
  }))
}

export async function downloadVersion(
  name: string,
  version: number,
  signal: AbortSignal,
): Promise<SkillFile[]> {
  const answer = await askServer(within(name, `/versions/${encodeURIComponent(version)}`), { signal })
  // The files of a version lie one level deeper, under "version", than those of a plain download.
  return readFiles(answer.success ? answer.version : undefined, reasonOf(answer, 'Version not found'))
}

/**
 * A conflict or a refusal is returned, not thrown: publishSkill tells the two apart by the fields.
 * Uploads may wait 120 seconds in silence instead of the usual 30.
 */
export const publish = (name: string, token: string, body: object, signal: AbortSignal) =>
  askServer(within(name, '/publish'), { signal, token, body, silenceMs: 120_000 })

/**
 * An error that is an object or an empty string gives the other text.
 */
export const reasonOf = ({ error }: Record<string, unknown>, otherwise: string) => asText(error) || otherwise

/** A file that cannot be read fails the whole skill: without one of its files it is another skill. */
function readFiles(holder: unknown, reason: string): SkillFile[] {
  const { files } = Object(holder)
  // An empty list fails like a missing one.
  if (!Array.isArray(files) || !files.length) throw new Error(reason)
  return files.map((file) => {
    const { path, content } = Object(file)
    // Only the types are checked, so an empty file with the content '' passes.
    if (typeof path !== 'string' || typeof content !== 'string')
      throw failure('INCOMPLETE', 'The skill arrived incomplete.')
    return { path, content }
  })
}
