/** How installed skills stand to what others have on the skills server. */
import { utimes } from 'node:fs/promises'
import type { SkillSyncStatus } from '#shared/services/skills.ts'
import { findLastChange, listFiles, readPublished } from './files.ts'
import { asText } from './markets/request.ts'
import { findPublishedAt, publish, reasonOf } from './markets/server.ts'

/** A copy that is newer than the published skill by no more than this is what was published. */
const TOLERANCE_MS = 10_000

export async function findSyncStatus(
  name: string,
  folder: string | undefined,
  signal: AbortSignal,
): Promise<SkillSyncStatus> {
  const publishedAt = await findPublishedAt(name, signal)
  if (publishedAt === undefined) return 'unpublished'
  if (!folder) return 'remote_updated'
  const local = (await findLastChange(folder)).getTime()
  const remote = Date.parse(publishedAt)
  if (local > remote + TOLERANCE_MS) return 'local_modified'
  return remote > local ? 'remote_updated' : 'synced'
}

export async function publishSkill(
  name: string,
  folder: string,
  { token, userName }: { token: string; userName: string },
  signal: AbortSignal,
) {
  const { sent } = await readPublished(folder)
  const files = sent.map(({ name: path, content }) => ({ path, content }))
  const localModifiedAt = (await findLastChange(folder)).toISOString()
  const answer = await publish(name, token, { files, userName, localModifiedAt }, signal)
  if (answer.conflict) {
    const { message, remote_updated_at, local_modified_at } = Object(answer.conflictInfo)
    return {
      error: asText(message) || reasonOf(answer, 'Publish failed'),
      code: 'CONFLICT' as const,
      remote_updated_at: asText(remote_updated_at),
      local_modified_at: asText(local_modified_at) || localModifiedAt,
    }
  }
  if (!answer.success) throw new Error(reasonOf(answer, 'Publish failed'))
  // The skill is published even when its files cannot be given the date of publication.
  await takeDate(name, folder, signal).catch((error) =>
    console.warn('[Skills] A published skill could not be given its date:', error),
  )
  return { success: true as const }
}

async function takeDate(name: string, folder: string, signal: AbortSignal): Promise<void> {
  const date = new Date((await findPublishedAt(name, signal)) ?? Number.NaN)
  if (Number.isNaN(date.getTime())) return
  for (const file of await listFiles(folder)) if (!file.isOther) await utimes(file.source, date, date)
}
