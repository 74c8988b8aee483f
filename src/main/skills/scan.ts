/** Looks through what was put aside: which files there are, what in them is risky, and what the agent would read. */
import { readFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { SkillRisk, SkillScanResult } from '#shared/services/skills.ts'
import { runWorker } from '../run-worker.ts'
import { findBuiltInHashes } from './built-in-files.ts'
import { describeSkill } from './describe.ts'
import { failure } from './failure.ts'
import { listFiles, takeFingerprint, toEntry } from './files.ts'
import { findSkill, listSkillNames, SKILL_FILE } from './folders.ts'
import { hasForeignLetters, looksOf } from './names.ts'
import { findAside } from './put-aside.ts'
import type { JudgedFile, ScanTask } from './scan-worker.ts'

/**
 * The scan ends after this time, since a user who waits longer takes it for broken. Files that it has not reached are named.
 */
const LONGEST_MS = 10_000
const SEVERITIES = ['danger', 'warning', 'safe']

export async function scan(folder: string, signal: AbortSignal): Promise<SkillScanResult> {
  const kept = findAside(folder)
  if (!kept) throw new Error('This folder was not put aside.')
  const name = basename(folder)
  const files = await listFiles(folder)
  if (!files.some((file) => file.name === SKILL_FILE))
    throw failure(
      'NO_SKILL_FILE',
      `The ${SKILL_FILE} of "${name}" is no file, or a link that leads elsewhere.`,
    )
  const fingerprint = await takeFingerprint(folder)
  const skillMdContent = await readFile(join(folder, SKILL_FILE), 'utf8')
  const task: ScanTask = { folder, files: files.map(toEntry), known: await findBuiltInHashes() }
  const judged = await runWorker<JudgedFile>(new URL('./scan-worker.ts', import.meta.url), task, {
    signal,
    limit: LONGEST_MS,
  })
  signal.throwIfAborted()
  const reached = new Set(judged.map(({ path }) => path))
  const missed = files.filter((file) => !reached.has(file.name))
  const risks = [
    ...(await judgeName(name)),
    ...kept.leftOut,
    ...missed.map(({ name: file }): SkillRisk => {
      return { severity: 'warning', category: 'execution', detail: 'notReached', file }
    }),
    ...joinMedia(judged.flatMap((file) => file.risks)),
  ]
  kept.fingerprint = fingerprint
  return {
    name,
    description: describeSkill(skillMdContent, name),
    tempPath: folder,
    files: files.map(toEntry),
    risks: risks.sort((one, other) => SEVERITIES.indexOf(one.severity) - SEVERITIES.indexOf(other.severity)),
    skillMdContent,
    texts: judged.flatMap(({ path, texts }) => texts.map((content) => ({ path, content }))),
    unread: [
      ...missed.map((file) => file.name),
      ...judged.flatMap((file) => (file.isUnread ? file.path : [])),
    ],
    isInstalled: (await findSkill(name)) !== undefined,
  }
}

/** Joins the findings about pictures and fonts, since a skill may bring hundreds of them. */
function joinMedia(risks: SkillRisk[]): SkillRisk[] {
  const [first, ...more] = risks.filter(({ detail }) => detail === 'media')
  const others = risks.filter(({ detail }) => detail !== 'media')
  return first ? [...others, { ...first, more: more.length }] : others
}

/** Finds names that people and agents may take for that of a skill which the user trusts. */
async function judgeName(name: string): Promise<SkillRisk[]> {
  const looks = looksOf(name)
  const double = (await listSkillNames()).find((other) => other !== name && looksOf(other) === looks)
  const risk = { severity: 'danger', category: 'instructions' } as const
  if (double) return [{ ...risk, detail: 'looksLike', file: double }]
  return hasForeignLetters(name) ? [{ ...risk, detail: 'foreignLetters', file: name }] : []
}
