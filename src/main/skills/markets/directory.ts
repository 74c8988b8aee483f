/** The public directory of skills, and the catalogue that comes with the application for whoever has no key to it. */

import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { errorMessage } from '#shared/error-message.ts'
import type { MarketPage, MarketSkill } from '#shared/services/skills.ts'
import { RESOURCES } from '../../resources.ts'
import { unlessMissing } from '../../unless-missing.ts'
import { failure } from '../failure.ts'
import { findSkill } from '../folders.ts'
import { findAddress } from './addresses.ts'
import { normalizeFolder, parseRepository } from './repository.ts'
import { ask, asList, asNumber, asText, parseJson, tooManyRequests } from './request.ts'

interface Search {
  offset: number
  limit: number
  query: string
  apiKey: string
  isOffline: boolean
}

const MOST_AT_ONCE = 100

/**
 * Lists the skills of the directory, or of the catalogue when the directory gives no first page; later pages come from where
 * the first one came from. The first page begins with the application's own skills that the user has deleted, since nobody
 * else offers them.
 */
export async function listDirectory(
  { apiKey, isOffline, ...search }: Search,
  signal: AbortSignal,
): Promise<MarketPage> {
  // A key that was copied with its line breaks cannot be sent.
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is removed
  const key = apiKey.replace(/[\u0000-\u001f\u007f]/g, '').trim()
  if (isOffline || !key) return listCatalogue(search, { error: '' })
  try {
    const [{ total, skills }, deleted] = await Promise.all([
      askDirectory(search, key, signal),
      findDeleted(search.query),
    ])
    return { total: total + deleted.length, skills: search.offset ? skills : [...deleted, ...skills] }
  } catch (error) {
    signal.throwIfAborted()
    console.warn('[Skills] The directory gave no list:', errorMessage(error))
    if (search.offset) throw error
    return listCatalogue(search, { error: errorMessage(error), code: (error as NodeJS.ErrnoException).code })
  }
}

async function askDirectory(
  { offset, limit, query }: Omit<Search, 'apiKey' | 'isOffline'>,
  key: string,
  signal: AbortSignal,
): Promise<MarketPage> {
  const address = await findAddress('skillsMarketUrl')
  const size = Math.min(limit, MOST_AT_ONCE)
  const search = new URLSearchParams({
    q: query.trim() || '*',
    page: String(Math.floor(offset / size) + 1),
    limit: String(size),
    sortBy: 'stars',
  })
  const { status, body } = await ask({
    url: `${address}/api/v1/skills/search?${search}`,
    headers: { Authorization: `Bearer ${key}` },
    signal,
  })
  const { host } = new URL(address)
  if (status === 401 || status === 403) throw failure('KEY_REFUSED', `${host} does not accept the API key.`)
  if (status === 429) throw tooManyRequests(host)
  if (status !== 200) throw new Error(`${host} answered with status ${status}.`)
  const answer = parseJson(body, host)
  if (answer.success === false)
    throw new Error(
      asText(Object(answer.error).message) || asText(answer.error) || `${host} refused the request.`,
    )
  const found = Object(answer.data ?? answer)
  const items = asList(found.skills ?? found.items ?? found.results)
  const total = asNumber(Object(found.pagination).total ?? found.total)
  return {
    total: total > 0 ? total : items.length,
    skills: items.map((item, place) => toSkill(item, offset + place)),
  }
}

async function listCatalogue(
  { offset, limit, query }: Pick<Search, 'offset' | 'limit' | 'query'>,
  offline: MarketPage['offline'],
): Promise<MarketPage> {
  const skills = await searchCatalogue(query)
  return { total: skills.length, skills: skills.slice(offset, offset + limit), offline }
}

async function findDeleted(query: string): Promise<MarketSkill[]> {
  const skills = await searchCatalogue(query)
  const folders = await Promise.all(skills.map(({ name }) => findSkill(name)))
  return skills.filter((_skill, index) => !folders[index])
}

async function searchCatalogue(query: string): Promise<MarketSkill[]> {
  const text = await readFile(join(RESOURCES, 'skills-market', 'skills.json'), 'utf8').catch(unlessMissing)
  const sought = query.trim().toLowerCase()
  // The window shows descriptions in either language, so both are searched.
  return asList(Object(JSON.parse(text ?? '{}')).skills)
    .filter(({ name, owner, description, description_zh }) =>
      [name, owner, description, description_zh].some((text) => asText(text).toLowerCase().includes(sought)),
    )
    .map(toSkill)
}

/** The directory has changed the names of its fields more than once. */
function toSkill(item: Record<string, unknown>, place: number): MarketSkill {
  const first = (...names: string[]) =>
    names.map((name) => asText(item[name])).find((text) => text !== '') ?? ''
  const github = first('githubUrl', 'github_url', 'github')
  const address = parseRepository(github)
  const name = first('name')
  const declared = first('repo', 'github_repo', 'name').trim()
  const ownFolder = normalizeFolder(first('sourcePath', 'source_path', 'path')) || address?.folder
  const owner = address?.owner || first('author', 'owner', 'github_owner') || 'SkillsMP'
  const repo = address?.repo || declared || name
  return {
    // The id includes the owner, since many authors have a skill of the same name.
    id: first('id') || (name ? `${owner}/${repo}/${name}` : `skill-${place}`),
    name,
    owner,
    repo,
    rank: asNumber(item.rank),
    stars: asNumber(item.stars),
    downloads: asNumber(item.downloads ?? item.install_count ?? item.installs),
    github: github.trim(),
    description: first('description'),
    source_path: ownFolder || undefined,
  }
}
