/**
 * The one way on which skills of others come into the application: put aside, scanned, read by a model, shown, and installed
 * when the user says so. It is the same for a folder, a market, the shared copy of an installed skill and its versions.
 */

import type { OrFailed } from '#shared/answers.ts'
import { errorMessage } from '#shared/error-message.ts'
import type { MarketSkill, RemoteSkill, SkillScanResult } from '#shared/services/skills.ts'
import type { ProviderConfig } from '../../base/api/provider.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { formatNumber } from '../../locales/combine.ts'
import { texts } from '../../locales/texts.ts'
import { type SkillReview, useInstallStore } from '../../stores/skill-install-store.ts'
import { explainSkillFailure } from '../../stores/skills/explain-skill-failure.ts'
import { hasEdits, useSkillsStore } from '../../stores/skills-store.ts'
import { explainFailure } from '../agent/explain-failure.ts'
import { describeRefusal } from '../agent/model-refusal.ts'
import { prepareTurnModel } from '../agent/turn-model.ts'

/** Aborted when the dialog closes, and with it the download, the scan and the review. */
let work: AbortController | undefined

/** Puts a skill into a temporary folder. For a folder of this machine, the answer already holds the scan. */
type PutAside = (signal: AbortSignal) => Promise<OrFailed<{ tempPath: string } | SkillScanResult>>

export const installFromFolder = (path: string) =>
  prepare({ name: path.replace(/[/\\]+$/, '').replace(/^.*[/\\]/, ''), replaces: false }, (signal) =>
    ipcClient.invoke('SkillsService.scanSkill', { sourcePath: path }, signal),
  )

/** A shared skill may replace a built-in one of the same name: it is the team's own version of it. */
export function installShared({ name }: MarketSkill): Promise<void> {
  const { skills } = useSkillsStore.getState()
  const replaces = skills.some((skill) => skill.name === name && skill.isBuiltIn)
  return prepare({ name, replaces }, fetchSkill({ name }))
}

export const installFromMarket = ({ name, owner, repo, github, source_path: sourcePath }: MarketSkill) =>
  prepare(
    { name, replaces: false },
    fetchSkill({ name, provider: 'skillsmp', owner, repo, github, sourcePath }),
  )

/** Replaces the installed skill by its shared copy, or by an earlier version of that. */
export const replaceSkill = (name: string, version?: number) =>
  prepare({ name, replaces: true, version }, fetchSkill({ name, ...(version !== undefined && { version }) }))

const fetchSkill =
  (skill: RemoteSkill): PutAside =>
  (signal) =>
    ipcClient.invoke('SkillsService.downloadRemoteSkill', skill, signal)

async function prepare(
  install: { name: string; replaces: boolean; version?: number | undefined },
  putAside: PutAside,
): Promise<void> {
  // Nothing interrupts an install that is under way, though a notice can offer a newer version of a skill meanwhile.
  if (useInstallStore.getState().pending?.isInstalling) return
  closeInstallDialog()
  work = new AbortController()
  const { signal } = work
  const { begin, note } = useInstallStore.getState()
  begin(install)
  try {
    const aside = succeed(await putAside(signal))
    const { tempPath } = aside
    // From here on there is a temporary folder to remove, also when the dialog has been closed meanwhile.
    if (signal.aborted) return cleanUp(tempPath)
    signal.addEventListener('abort', () => cleanUp(tempPath), { once: true })
    const scan =
      'risks' in aside
        ? aside
        : succeed(await ipcClient.invoke('SkillsService.scanSkill', { sourcePath: tempPath }, signal))
    if (signal.aborted) return
    note({ scan })
    const review = await reviewAll(scan, signal, false)
    if (!signal.aborted) note({ review })
  } catch (error) {
    if (!signal.aborted) note({ error: errorMessage(error) })
  }
}

/** Starts the review of a skill that is too long to be reviewed without asking the user. */
export async function beginReview(): Promise<void> {
  const { pending, note } = useInstallStore.getState()
  if (!pending?.scan || !work) return
  const { signal } = work
  note({ review: { state: 'running', text: '' } })
  const review = await reviewAll(pending.scan, signal, true)
  if (!signal.aborted) note({ review })
}

/** A skill that takes more requests is only reviewed when the user says so: he may just want to look at it. */
const MOST_UNASKED = 3

async function reviewAll(
  scan: SkillScanResult,
  signal: AbortSignal,
  isAskedFor: boolean,
): Promise<SkillReview> {
  const model = await prepareTurnModel(undefined)
  if ('refused' in model) return { state: 'missing', reason: describeRefusal(model.refused).title }
  const { config } = model
  try {
    const { prepareReading, reviewSkill } = await import('./review-skill.ts')
    const reading = prepareReading(scan)
    if (!isAskedFor && reading.portions.length > MOST_UNASKED) {
      const size = formatNumber(reading.portions.join('').length)
      const reason = texts.t('skillsPage.reviewMissing.long', { ns: 'layout', size })
      return { state: 'missing', reason, isOffered: true }
    }
    const onText = (text: string) => {
      if (!signal.aborted) useInstallStore.getState().note({ review: { state: 'running', text } })
    }
    const { passed, risks } = await reviewSkill(reading, { config, signal, onText })
    const isHarmless = ![...scan.risks, ...risks].some(({ severity }) => severity === 'danger')
    return { state: 'done', passed: passed && isHarmless, risks }
  } catch (error) {
    if (!signal.aborted) console.error('[Skills] Agent review failed:', error)
    return { state: 'missing', reason: explain(error, config) }
  }
}

function explain(error: unknown, config: ProviderConfig): string {
  const isSilent = error instanceof DOMException && error.name === 'TimeoutError'
  const code = isSilent ? 'silent' : errorMessage(error)
  if (code !== 'silent' && code !== 'tooLarge' && code !== 'noVerdict') return explainFailure(error, config)
  const reasons = texts.t('skillsPage.reviewMissing', { ns: 'layout', returnObjects: true })
  return reasons[code]
}

/** Installs the skill, but does nothing while its review is running. Answers the name of what was installed. */
export async function confirmInstall(): Promise<string | undefined> {
  const { pending, note, end } = useInstallStore.getState()
  if (!pending?.scan || pending.isInstalling || pending.review.state === 'running') return undefined
  note({ isInstalling: true, error: undefined })
  const { tempPath: sourcePath } = pending.scan
  try {
    const request = { sourcePath, replaces: pending.replaces }
    const { name } = succeed(await ipcClient.invoke('SkillsService.addFromFolder', request))
    work = undefined
    end()
    const { loadSkills, setActiveTab, selectSkill, checkAllSyncStatus, dropEdits } = useSkillsStore.getState()
    // The user has agreed to lose unsaved changes of the skill that was open, since the installed one is opened in its
    // place.
    if (hasEdits(useSkillsStore.getState().selected)) dropEdits()
    setActiveTab('installed')
    await Promise.all([loadSkills(), selectSkill(name)])
    void checkAllSyncStatus()
    return name
  } catch (error) {
    note({ isInstalling: false, error: errorMessage(error) })
    return undefined
  }
}

/** Does nothing during an install, which would go on unseen. */
export function closeInstallDialog(): void {
  const { pending, end } = useInstallStore.getState()
  if (pending?.isInstalling) return
  work?.abort()
  work = undefined
  end()
}

const cleanUp = (tempPath: string): void =>
  void ipcClient
    .invoke('SkillsService.cleanupTemp', { tempPath })
    .catch((error) => console.warn('[Skills] A download was left behind:', error))

function succeed<Result extends object>(answer: OrFailed<Result>): Result {
  if (answer.error !== undefined) throw new Error(explainSkillFailure(answer))
  return answer as Result
}
