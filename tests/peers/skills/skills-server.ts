/** The server on which a team shares its skills: it keeps every version, and refuses to publish over a newer one. */
import { createServer, type IncomingMessage } from 'node:http'
import { text } from 'node:stream/consumers'
import type { SkillFile } from '#shared/services/skills.ts'
import { listen } from '../../support/listen.ts'

interface Published {
  description: string
  created_at: string
  created_by: string
  files: SkillFile[]
}

export async function startSkillsServer(token = 'account-token') {
  const skills = new Map<string, Published[]>()
  const requests: string[] = []
  /** Skills for which the server answers with an error page, which no program can read. */
  const broken = new Set<string>()
  /** When true, the server accepts every connection and says nothing. */
  let isSilent = false

  const answer = async (request: IncomingMessage): Promise<object> => {
    const url = new URL(request.url ?? '/', 'http://server')
    const [, , , name = '', what, version] = url.pathname.split('/').map(decodeURIComponent)
    const versions = skills.get(name) ?? []
    const newest = versions.at(-1)
    if (!name) {
      const query = url.searchParams.get('query') ?? ''
      const [offset, limit] = ['offset', 'limit'].map((key) => Number(url.searchParams.get(key)))
      const found = [...skills].filter(([name]) => name.includes(query))
      const shown = found.slice(offset, (offset ?? 0) + (limit ?? 0)).map(([name, versions]) => ({
        name,
        description: versions.at(-1)?.description,
        downloads: 3,
        updated_at: versions.at(-1)?.created_at,
      }))
      return { success: true, total: found.length, skills: shown }
    }
    if (what === 'publish') {
      if (request.headers.authorization !== `Bearer ${token}`)
        return { success: false, error: 'Who are you?' }
      const { files, userName, localModifiedAt } = JSON.parse(await text(request))
      if (newest && Date.parse(newest.created_at) > Date.parse(localModifiedAt)) {
        const conflictInfo = {
          message: 'Somebody has published a newer version',
          remote_updated_at: newest.created_at,
          local_modified_at: localModifiedAt,
        }
        return { success: false, conflict: true, conflictInfo }
      }
      add(name, files, userName)
      return { success: true }
    }
    if (!newest) return { success: false, error: `There is no skill "${name}"` }
    if (what === 'download') return { success: true, files: newest.files }
    if (what !== 'versions') return { success: true, skill: { name, updated_at: newest.created_at } }
    const one = versions[Number(version) - 1]
    if (version) return one ? { success: true, version: { files: one.files } } : { success: false }
    const list = versions.map(({ files: _, ...facts }, index) => ({ ...facts, version: index + 1 }))
    return { success: true, versions: list.toReversed() }
  }

  const add = (name: string, files: SkillFile[], created_by = 'a colleague', date = new Date()) => {
    const description = `${name}, by ${created_by}`
    const published = { description, created_at: date.toISOString(), created_by, files }
    skills.set(name, [...(skills.get(name) ?? []), published])
  }

  const server = await listen(
    createServer(async (request, response) => {
      requests.push(`${request.method} ${request.url}`)
      if (isSilent) return
      const [, , , name = ''] = (request.url ?? '').split('/')
      if (broken.has(name)) return void response.writeHead(502).end('<h1>Bad gateway</h1>')
      response.setHeader('Content-Type', 'application/json')
      response.end(JSON.stringify(await answer(request)))
    }),
  )
  return {
    ...server,
    requests,
    skills,
    broken,
    add,
    fallSilent: (silent = true) => {
      isSilent = silent
    },
  }
}
