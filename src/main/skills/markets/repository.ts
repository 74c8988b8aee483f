/** How a skill's place in a public repository is written: as an address, as names, or both. */
import querystring from 'node:querystring'

export interface Repository {
  owner: string
  repo: string
  /** The folder of the skill within it; empty when it has to be found. */
  folder: string
}

const BACKTICKS = /^`+|`+$/g

export const normalizeFolder = (path: string): string =>
  path
    .trim()
    .replace(BACKTICKS, '')
    .trim()
    .replace(/^\/+|\/+$/g, '')

/** Reads an address in https or SSH form, with or without a branch and a folder behind it, or that of a file itself. */
export function parseRepository(address: string): Repository | undefined {
  const [, host = '', owner = '', name = '', rest = ''] =
    address
      .trim()
      .replace(BACKTICKS, '')
      .match(/(github\.com|raw\.githubusercontent\.com)[/:]([^/?#]+)\/([^/?#]+)([^?#]*)/i) ?? []
  const repo = name.replace(/\.git$/, '')
  if (!owner || !repo) return undefined
  const branch = /^raw/i.test(host) ? /^\/(?:refs\/heads\/)?[^/]+\/(.+)$/ : /^\/(?:tree|blob)\/[^/]+\/(.+)$/
  const [, folder = ''] = rest.match(branch) ?? []
  return { owner, repo, folder: normalizeFolder(querystring.unescape(folder)).replace(/\/?SKILL\.md$/i, '') }
}
