/** Public repositories: the interface that lists them, their files, and the directory in which their skills are found. */
import { createHash } from 'node:crypto'
import { createServer, type ServerResponse } from 'node:http'
import { listen } from '../../support/listen.ts'

/** By path; a text that begins with "-> " is a link. */
type Files = Record<string, string | Buffer>

export const DIRECTORY_KEY = 'directory-key'

export async function startCodeHost() {
  const repositories = new Map<string, Files>()
  const entries: object[] = []
  const requests: string[] = []
  /** Paths that are refused, of either interface. */
  const refused = new Set<string>()

  /** Repositories whose files have no size in any list. */
  const unmeasured = new Set<string>()

  const bytesOf = (content: string | Buffer) =>
    Buffer.from(typeof content === 'string' ? content.replace(/^-> /, '') : content)
  const describe = (path: string, content: string | Buffer) => {
    const bytes = bytesOf(content)
    const isLink = String(content).startsWith('-> ')
    const sha = createHash('sha1').update(`blob ${bytes.length}\0`).update(bytes).digest('hex')
    return { path, size: bytes.length, sha, isLink }
  }

  const answer = (url: URL, key: string | undefined, response: ServerResponse) => {
    const send = (status: number, body: object | Buffer) =>
      response.writeHead(status).end(Buffer.isBuffer(body) ? body : JSON.stringify(body))
    const path = decodeURIComponent(url.pathname)
    if (refused.has(path)) return send(403, { message: 'rate limit' })

    if (path === '/api/v1/skills/search') {
      if (key !== `Bearer ${DIRECTORY_KEY}`)
        return send(401, { success: false, error: { message: 'no key' } })
      const [query, page, limit] = ['q', 'page', 'limit'].map((name) => url.searchParams.get(name) ?? '')
      const found = entries.filter((entry) => query === '*' || JSON.stringify(entry).includes(query ?? ''))
      const first = (Number(page) - 1) * Number(limit)
      const skills = found.slice(first, first + Number(limit))
      return send(200, { success: true, data: { skills, pagination: { total: found.length } } })
    }

    const [, kind, owner, repo, ...rest] = path.split('/')
    const files = repositories.get(kind === 'repos' ? `${owner}/${repo}` : `${kind}/${owner}`)
    if (!files) return send(404, {})
    if (kind !== 'repos') {
      const content = files[path.split('/').slice(4).join('/')]
      return content === undefined ? send(404, {}) : send(200, bytesOf(content))
    }
    const described = Object.entries(files).map(([path, content]) => ({
      ...describe(path, content),
      ...(unmeasured.has(`${owner}/${repo}`) && { size: undefined }),
    }))
    if (rest[0] === 'git') {
      const tree = described.map(({ isLink, ...file }) => ({
        ...file,
        type: 'blob',
        mode: isLink ? '120000' : '100644',
      }))
      return send(200, { tree, truncated: false })
    }
    const folder = rest.slice(1).join('/')
    const inside = described.filter(({ path }) => !folder || path.startsWith(`${folder}/`))
    const names = new Map<string, object>()
    for (const file of inside) {
      const [first = '', ...deeper] = file.path.slice(folder ? folder.length + 1 : 0).split('/')
      const path = folder ? `${folder}/${first}` : first
      names.set(
        first,
        deeper.length ? { type: 'dir', path } : { ...file, type: file.isLink ? 'symlink' : 'file' },
      )
    }
    return names.size ? send(200, [...names.values()]) : send(404, {})
  }

  const server = await listen(
    createServer((request, response) => {
      requests.push(request.url ?? '')
      answer(new URL(request.url ?? '/', 'http://host'), request.headers.authorization, response)
    }),
  )
  return { ...server, repositories, entries, requests, refused, unmeasured }
}
