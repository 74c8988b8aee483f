/** Where the catalogue's pages and files are found. The address says what the list shows, with and without scripts. */

export interface SkillQuery {
  page: number
  /** The text to find in names, owners, repositories and descriptions. */
  q: string
  owner: string
}

interface SkillPlace {
  owner: string
  repo: string
  name: string
}

export function parseQuery(search: Pick<URLSearchParams, 'get'>): SkillQuery {
  return {
    page: Math.max(1, Number.parseInt(search.get('page') ?? '', 10) || 1),
    q: search.get('q')?.trim() ?? '',
    owner: search.get('owner') ?? '',
  }
}

/** The search of an address, which leaves out what is not asked for. */
function toSearch({ page, q, owner }: SkillQuery) {
  return new URLSearchParams({ page: String(page), ...(q && { q }), ...(owner && { owner }) })
}

export const listAddress = (query: SkillQuery) => `/api/skills?${toSearch(query)}`

export function pageAddress(query: SkillQuery) {
  const search = toSearch(query)
  if (query.page === 1) search.delete('page')
  return search.size ? `/skills?${search}` : '/skills'
}

export const skillPath = ({ owner, repo, name }: SkillPlace) =>
  [owner, repo, name].map(encodeURIComponent).join('/')

export const skillAddress = (skill: SkillPlace) => `/skills/${skillPath(skill)}`

export const downloadAddress = (skill: SkillPlace) => `/api/skills/download/${skillPath(skill)}`
