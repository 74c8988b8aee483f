/*
 * Fetches a skill from one of three sources: the server, the application's own resources or a code
 * repository. Each way ends in `putAside`, whose callback writes the files and whose folder is the
 * answer; nothing is installed here. For files from outside, the skill's main file is first
 * brought to the name `SKILL.md`, under which the rest of the code looks for it.
 */
import type { RemoteSkill } from '#shared/services/skills.ts'
import { listBuiltInFiles } from './built-in-files.ts'
import { failure } from './failure.ts'
import { SKILL_FILE } from './folders.ts'
import { fetchSkill } from './markets/code-host.ts'
import { normalizeFolder, parseRepository, type Repository } from './markets/repository.ts'
import { downloadShared, downloadVersion, findPublishedAt } from './markets/server.ts'
import { isPlainName, isSkillFile } from './names.ts'
import { putAside } from './put-aside.ts'

/** Puts the skill aside, and answers its folder. */
export async function download(skill: RemoteSkill, signal: AbortSignal): Promise<string> {
  // Checked before anything is fetched, because the name becomes that of a folder, and
  // `installAside` later takes the skill's name from that folder.
  if (!isPlainName(skill.name))
    throw failure('UNSAFE', `"${skill.name}" cannot be the name of a skill on every system.`)
  if (skill.provider === undefined) return downloadFromServer(skill.name, skill.version, signal)
  // The catalogue that comes with the application gives this owner and repository for the application's own skills.
  if (!skill.github && skill.owner === 'zenthari' && skill.repo === 'skills')
    return putAside(skill.name, async ({ copy }) => {
      for (const { name, source } of await listBuiltInFiles(skill.name)) await copy(name, source)
    })
  return downloadFromRepository(skill.name, findRepository(skill), signal)
}

function findRepository(skill: RemoteSkill & { provider: 'skillsmp' }): Repository {
  const given = skill.github
    ? parseRepository(skill.github)
    : { owner: skill.owner, repo: skill.repo, folder: '' }
  if (!given?.owner || !given.repo) throw new Error('No download URL available for this skill')
  // A folder given in the `github` address wins; `sourcePath` counts only where that is empty, as
  // it always is when owner and repository are given separately.
  return { ...given, folder: given.folder || normalizeFolder(skill.sourcePath ?? '') }
}

async function downloadFromServer(
  name: string,
  version: number | undefined,
  signal: AbortSignal,
): Promise<string> {
  const files = await (version === undefined
    ? downloadShared(name, signal)
    : downloadVersion(name, version, signal))
  // The files get the date at which the skill was published, so that the installed copy counts as the same.
  const publishedAt = version === undefined ? await findPublishedAt(name, signal) : undefined
  // When a certain version was asked for, or no date is known, the time of the download is used.
  const date = new Date(publishedAt ?? Date.now())
  // A date that cannot be parsed gives NaN here instead of throwing, and would otherwise reach the
  // files.
  const changedAt = Number.isNaN(date.getTime()) ? new Date() : date
  return putAside(name, async ({ write }) => {
    for (const { path, content } of nameSkillFile(files)) await write(path, Buffer.from(content), changedAt)
  })
}

async function downloadFromRepository(name: string, place: Repository, signal: AbortSignal): Promise<string> {
  const { files, leftOut } = await fetchSkill(place, name, signal)
  return putAside(name, async ({ write, leaveOut }) => {
    leftOut.forEach(leaveOut)
    for (const { path, content } of nameSkillFile(files)) await write(path, content)
    if (files.some(({ path }) => isSkillFile(path))) return
    // Only a readme at the top counts, in any case: `Readme.MD` does, `docs/readme.md` does not.
    const readme = files.find(({ path }) => /^readme\.md$/i.test(path))
    // The head has to be the very beginning of the file, since `describeSkill` ignores one that
    // comes later. Without a readme it is the whole file.
    const head = `---\nname: ${name}\ndescription: Imported from marketplace README\n---\n\n`
    await write(SKILL_FILE, Buffer.concat([Buffer.from(head), readme?.content ?? Buffer.alloc(0)]))
  })
}

function nameSkillFile<File extends { path: string }>(files: File[]): File[] {
  // An exact `SKILL.md` wins, and then no other file is renamed, so that two files never compete
  // for that path.
  if (files.some(({ path }) => path === SKILL_FILE)) return files
  return files.map((file) => (isSkillFile(file.path) ? { ...file, path: SKILL_FILE } : file))
}
