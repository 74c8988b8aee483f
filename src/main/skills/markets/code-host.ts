/** Fetches one skill out of a public repository: first the list of its paths, then the files of that skill alone. */

import { createHash } from 'node:crypto'
import { posix } from 'node:path'
import type { SkillRisk } from '#shared/services/skills.ts'
import type { Room } from '../../at-most.ts'
import { failure } from '../failure.ts'
import { findAddress } from './addresses.ts'
import type { Repository } from './repository.ts'
import { ask, asList, asText, parseJson, tooManyRequests } from './request.ts'

interface Entry {
  path: string
  kind: 'file' | 'link' | 'module'
  size: number
  /** The hash by which the content can be recognised. */
  sha: string
}

export interface FetchedSkill {
  files: { path: string; content: Buffer }[]
  leftOut: SkillRisk[]
}

const MOST_FILES = 500
const MOST_BYTES = 30 * 1024 * 1024
/** Limits the requests for a repository whose host does not give the whole list, since each folder then needs one. */
const MOST_FOLDERS = 100
const AT_ONCE = 6

const encodePath = (path: string) =>
  path
    .split('/')
    .filter(Boolean)
    .map((name) => `/${encodeURIComponent(name)}`)
    .join('')

export async function fetchSkill(
  place: Repository,
  name: string,
  signal: AbortSignal,
): Promise<FetchedSkill> {
  const entries = (await listTree(place, signal)) ?? (await listFolders(place, signal))
  const root = findSkillFolder(
    entries.map(({ path }) => path),
    name,
    place.folder,
  )
  if (root === undefined)
    throw failure('NO_SKILL_FILE', `No SKILL.md for "${name}" was found in ${place.owner}/${place.repo}.`)
  const inside = entries.filter(({ path }) => !root || path.startsWith(`${root}/`))
  const size = inside.reduce((sum, entry) => sum + entry.size, 0)
  if (inside.length > MOST_FILES || size > MOST_BYTES) throw tooLarge(inside.length, size)

  // What arrives is counted as well: not every host tells the sizes, and none need be right.
  const room = { most: MOST_BYTES, left: MOST_BYTES }
  const fetchNext = (entry: Entry) => fetchFile(place, entry, signal, room)
  const files: FetchedSkill['files'] = []
  const leftOut: SkillRisk[] = []
  const fetchEntry = async (entry: Entry) => {
    const path = root ? entry.path.slice(root.length + 1) : entry.path
    const leaveOut = (detail: string, severity: SkillRisk['severity']) =>
      leftOut.push({ severity, category: 'filesystem', detail, file: path })
    if (entry.kind === 'module') return leaveOut('submodule', 'warning')
    const content = await fetchNext(entry)
    if (entry.kind === 'file') return files.push({ path, content })
    const target = posix.join(posix.dirname(entry.path), content.toString())
    const shown = inside.find((other) => other.path === target && other.kind === 'file')
    if (!shown) return leaveOut('leadsOut', 'danger')
    return files.push({ path, content: await fetchNext(shown) })
  }
  const waiting = [...inside]
  await Promise.all(
    Array.from({ length: AT_ONCE }, async () => {
      for (let entry = waiting.shift(); entry; entry = waiting.shift()) await fetchEntry(entry)
    }),
  ).finally(() => {
    // Without one of its files the skill fails, so the others are not fetched any more.
    waiting.length = 0
  })
  return { files: files.toSorted((one, other) => (one.path < other.path ? -1 : 1)), leftOut }
}

const tooLarge = (files: number, size: number) =>
  failure(
    'TOO_LARGE',
    `The skill has ${files} files of ${Math.ceil(size / 1024 / 1024)} MB, more than can be reviewed.`,
  )

const isSkillFile = (path: string) => /^skill\.md$/i.test(posix.basename(path))
const folderOf = (path: string) => (path.includes('/') ? posix.dirname(path) : '')

/** The folder of the skill. Undefined when there is none, or several and nothing tells them apart. */
function findSkillFolder(paths: string[], name: string, hint: string): string | undefined {
  const folders = [...new Set(paths.filter(isSkillFile).map(folderOf))]
  const same = (one: string, other: string) => one.toLowerCase() === other.toLowerCase()
  const only = (found: string[]) => (found.length === 1 ? found[0] : undefined)
  const hinted = hint && folders.find((folder) => same(folder, hint))
  if (hinted) return hinted
  const named = only(folders.filter((folder) => same(posix.basename(folder), name)))
  if (named) return named
  const ending =
    hint && only(folders.filter((folder) => folder.toLowerCase().endsWith(`/${hint.toLowerCase()}`)))
  if (ending) return ending
  if (folders.includes('')) return ''
  if (folders.length) return only(folders)
  // Older skills have a README and no `SKILL.md`.
  const described = paths.filter((path) => /^readme\.md$/i.test(posix.basename(path))).map(folderOf)
  return described.find((folder) => same(folder, hint)) ?? only(described)
}

async function askHost(path: string, signal: AbortSignal) {
  const address = await findAddress('codeHostApiUrl')
  const answer = await ask({
    url: address + path,
    headers: { Accept: 'application/vnd.github+json' },
    signal,
  })
  return { ...answer, host: new URL(address).host }
}

/** The repository's whole list. Undefined when the host does not give it, or not whole. */
async function listTree({ owner, repo }: Repository, signal: AbortSignal): Promise<Entry[] | undefined> {
  const path = `/repos/${encodeURIComponent(owner)}/${encodeURIComponent(repo)}/git/trees/HEAD?recursive=1`
  const { status, body, host } = await askHost(path, signal)
  if (status !== 200) return undefined
  const answer = parseJson(body, host)
  if (answer.truncated || !Array.isArray(answer.tree)) return undefined
  return asList(answer.tree).flatMap((item) => {
    if (item.type === 'tree') return []
    const kind = item.type === 'commit' ? 'module' : item.mode === '120000' ? 'link' : 'file'
    return { kind, path: asText(item.path), size: Number(item.size) || 0, sha: asText(item.sha) }
  })
}

/** Lists one folder after the other, from that of the skill where it is known. */
async function listFolders(place: Repository, signal: AbortSignal): Promise<Entry[]> {
  const entries: Entry[] = []
  const waiting = [place.folder]
  for (let asked = 0; waiting.length; asked++) {
    if (asked === MOST_FOLDERS)
      throw new Error(`${place.owner}/${place.repo} has too many folders to search.`)
    const folder = waiting.shift() ?? ''
    const path = `/repos/${encodeURIComponent(place.owner)}/${encodeURIComponent(place.repo)}/contents`
    const { status, body, host } = await askHost(path + encodePath(folder), signal)
    if (status === 404 && folder && folder === place.folder) {
      waiting.push('')
      continue
    }
    if (status === 403 || status === 429) throw tooManyRequests(host)
    if (status !== 200)
      throw new Error(`${host} answered with status ${status} for ${place.owner}/${place.repo}.`)
    const answer: unknown = parseJson(body, host)
    for (const item of asList(Array.isArray(answer) ? answer : [answer])) {
      const found = { path: asText(item.path), size: Number(item.size) || 0, sha: asText(item.sha) }
      if (item.type === 'dir') waiting.push(found.path)
      else
        entries.push({
          ...found,
          kind: item.type === 'file' ? 'file' : item.type === 'symlink' ? 'link' : 'module',
        })
    }
  }
  return entries
}

/** Every byte as it is, or a failure: a skill that lost a file would run another way than the one that was reviewed. */
async function fetchFile(
  { owner, repo }: Repository,
  { path, sha }: Entry,
  signal: AbortSignal,
  most: Room,
): Promise<Buffer> {
  const address = await findAddress('codeHostFilesUrl')
  const url = `${address}/${encodeURIComponent(owner)}/${encodeURIComponent(repo)}/HEAD${encodePath(path)}`
  const { status, body } = await ask({ url, headers: { Accept: '*/*' }, signal, most })
  if (status === 429) throw tooManyRequests(new URL(address).host)
  if (status !== 200)
    throw failure('INCOMPLETE', `The file ${path} could not be downloaded: status ${status}.`)
  if (sha && sha !== createHash('sha1').update(`blob ${body.length}\0`).update(body).digest('hex'))
    throw failure('INCOMPLETE', `The file ${path} did not arrive as it is in the repository. Try again.`)
  if (body.subarray(0, 40).toString().startsWith('version https://git-lfs'))
    throw failure(
      'INCOMPLETE',
      `The file ${path} is kept outside of the repository and cannot be downloaded.`,
    )
  return body
}
