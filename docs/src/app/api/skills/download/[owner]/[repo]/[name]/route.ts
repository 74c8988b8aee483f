/*
 * Answers a request for one skill with all of its files in a single JSON object. The folder is
 * read first. Only when it yields files is the catalogue asked whether the skill is built in, the
 * download counted and the answer sent. An empty list of files becomes a 404, and an error thrown
 * while reading becomes a 500 with its message.
 */
import { findSkill } from '#site/lib/catalogue.ts'
import { skillAddress } from '#site/lib/catalogue-addresses.ts'
import { readSkillFiles } from '#site/lib/catalogue-files.ts'
import { recordSkillDownload } from '#site/lib/download-counter.ts'
import { GITHUB_URL, SITE_URL } from '#site/lib/settings.ts'

interface Context {
  params: Promise<{ owner: string; repo: string; name: string }>
}

export async function GET(request: Request, { params }: Context) {
  const { owner, repo, name } = await params
  if (!owner || !repo || !name) {
    return Response.json({ error: 'Missing owner, repo, or name' }, { status: 400 })
  }
  try {
    const { files, skipped } = await readSkillFiles(owner, repo, name)
    if (!files.length) {
      const hint = `Could not find skill "${name}" in ${owner}/${repo}. The skill directory may not exist.`
      return Response.json({ error: 'Skill not found', hint }, { status: 404 })
    }
    // A skill that comes with the application lies in no repository on GitHub.
    const isBuiltIn = (await findSkill(owner, repo, name))?.isBuiltIn
    const id = `${owner}/${repo}/${name}`
    // Next also answers HEAD requests by calling GET, and those fetch no files, so they stay out
    // of the count. Answers that a cache gives within the hour never come here and are not counted
    // either.
    if (request.method === 'GET') count(id, name, repo)
    const github = isBuiltIn ? '' : `${GITHUB_URL}/${owner}/${repo}`
    const url = `${SITE_URL}${skillAddress({ owner, repo, name })}`
    return Response.json(
      { id, name, owner, repo, files, skipped, github, url },
      { headers: { 'Cache-Control': 'public, max-age=3600' } },
    )
  } catch (error) {
    const detail = error instanceof Error ? error.message : 'Unknown error'
    return Response.json({ error: 'Failed to fetch skill', detail }, { status: 500 })
  }
}

/** A download must not fail because it could not be counted. */
function count(id: string, name: string, repo: string) {
  try {
    recordSkillDownload(id, name, repo)
  } catch (error) {
    console.error('[Skills API] Failed to record download:', error)
  }
}
