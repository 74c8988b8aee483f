/** What the user does with an installed skill. Each tells what came of it. */

import { toast } from 'sonner'
import type { Failed } from '#shared/answers.ts'
import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { asFailed } from '../../base/ipc/or-failed.ts'
import { installFromFolder, replaceSkill } from '../../lib/skills/install-skill.ts'
import { texts } from '../../locales/texts.ts'
import { authApi } from '../../stores/auth/account-api.ts'
import { useAuthStore } from '../../stores/auth-store.ts'
import { explainSkillFailure } from '../../stores/skills/explain-skill-failure.ts'
import { hasEdits, type SkillsTab, useSkillsStore } from '../../stores/skills-store.ts'
import { useUIStore } from '../../stores/ui-store.ts'
import { confirm } from '../ui/confirm.ts'
import { sizeOfAll } from './format.ts'

const t = texts.getFixedT(null, 'layout', 'skillsPage')
const store = useSkillsStore.getState

/** Asks whether the user's unsaved text may be dropped, and drops it then. */
async function mayLeave(): Promise<boolean> {
  const isAgreed = await mayReplace()
  if (isAgreed && hasEdits(store().selected)) store().dropEdits()
  return isAgreed
}

/** Asks whether unsaved text may be replaced, but keeps it for now: the new text comes later, and perhaps never. */
async function mayReplace(): Promise<boolean> {
  const { selected } = store()
  if (!selected || !hasEdits(selected)) return true
  return confirm({
    title: t('discard', { name: selected.name }),
    description: t('discardDesc'),
    variant: 'destructive',
    confirmLabel: t('discardConfirm'),
  })
}

export async function chooseSkill(name: string): Promise<void> {
  if (store().selected?.name !== name && (await mayLeave())) await store().selectSkill(name)
}

export async function chooseTab(tab: SkillsTab): Promise<void> {
  if (store().activeTab === tab || !(await mayLeave())) return
  void store().selectSkill(null)
  store().setActiveTab(tab)
  // The market is loaded anew, since skills may have been published in the meantime.
  if (tab !== 'installed') void store().loadMarket(tab, { query: '' })
}

export async function addFromFolder(): Promise<void> {
  const { path } = await ipcClient.invoke('FsService.selectFolder')
  if (path !== undefined && (await mayReplace())) await installFromFolder(path)
}

export async function saveSkill(): Promise<boolean> {
  if (!(await mayOverwrite())) return false
  const error = await store().saveSkill()
  if (error === undefined) toast.success(t('saved'))
  else toast.error(t('saveFailed'), { description: error })
  void store().checkAllSyncStatus()
  return error === undefined
}

/** Asks before a text is overwritten that an agent or an editor has changed since the user began. */
async function mayOverwrite(): Promise<boolean> {
  const { selected } = store()
  if (!selected) return false
  const { name, content } = selected
  const now = await ipcClient.invoke('SkillsService.readSkill', { name }).catch(asFailed)
  if (now.error !== undefined || now.content === content) return true
  return confirm({
    title: t('overwrite', { name }),
    description: t('overwriteDesc'),
    variant: 'destructive',
    confirmLabel: t('overwriteConfirm'),
  })
}

export async function deleteSkill(name: string): Promise<void> {
  if (
    !(await confirm({
      title: t('deleteConfirm', { name }),
      variant: 'destructive',
      confirmLabel: t('delete'),
    }))
  )
    return
  const error = await store().deleteSkill(name)
  if (error === undefined) toast.success(t('deleted', { name }))
  else toast.error(t('deleteFailed'), { description: error })
}

export async function openFolder(name: string): Promise<void> {
  const answer = await ipcClient.invoke('SkillsService.openSkillFolder', { name }).catch(asFailed)
  if (answer.error !== undefined) toast.error(t('notOpened'), { description: explainSkillFailure(answer) })
}

/**
 * Whether there is a server to share skills on; if not, the user is told. The settings may name one since the list was asked
 * for.
 */
async function hasServer(): Promise<boolean> {
  if (store().lists.shared.isUnset) await store().loadMarket('shared')
  const { isUnset } = store().lists.shared
  if (isUnset) toast.error(t('noServer'), { description: t('noServerDesc') })
  return !isUnset
}

/** Replaces a skill by its newest shared version, or by an earlier one. The install dialog says what is lost. */
export async function syncSkill(name: string, version?: number): Promise<void> {
  // The skills page holds the install dialog, and may have been closed while the notice with this offer was still there.
  useUIStore.getState().openSkillsPage()
  const shown = store().selected?.name
  if (!(await hasServer())) return
  const known = await ipcClient.invoke('SkillsService.checkSyncStatus', { name }).catch(asFailed)
  if (known.error === undefined && known.status === 'unpublished') {
    toast.info(t('notShared'), { description: t('notSharedDesc') })
    return
  }
  // Nothing opens if the user has turned to something else while a slow server was answering.
  const isAwaited = useUIStore.getState().skillsPageOpen && store().selected?.name === shown
  if (isAwaited && (await mayReplace())) await replaceSkill(name, version)
}

export async function publishSkill(name: string): Promise<void> {
  if (!(await hasServer())) return
  const token = await authApi.getToken().catch(() => null)
  if (!token) {
    const { hasService, openLoginDialog } = useAuthStore.getState()
    if (hasService) openLoginDialog('publish')
    else toast.info(texts.t('account.noService', { ns: 'layout' }))
    return
  }
  // Saves only when there are edits, since the file may have been written elsewhere since it was read.
  if (hasEdits(store().selected) && !(await saveSkill())) return
  if (!(await agreesToPublish(name))) return
  const userId = useAuthStore.getState().user?.id
  const answer = await ipcClient
    .invoke('SkillsService.publishToMarket', { name, token, ...(userId && { userId }) })
    .catch(asFailed)
  if (answer.error === undefined) toast.success(t('published'))
  else if (answer.code === 'CONFLICT') tellConflict(name, answer)
  else toast.error(t('publishFailed', { error: explainSkillFailure(answer) }))
  await store().checkAllSyncStatus()
}

async function agreesToPublish(name: string): Promise<boolean> {
  const answer = await ipcClient.invoke('SkillsService.listPublished', { name }).catch(asFailed)
  if (answer.error !== undefined || !answer.files.length) {
    const error = answer.error === undefined ? t('publishNothing') : explainSkillFailure(answer)
    toast.error(t('publishFailed', { error }))
    return false
  }
  const { files, leftOut } = answer
  const sent = {
    count: files.length,
    size: sizeOfAll(files),
    names: nameSome(files.map((file) => file.name)),
  }
  const description = [
    t('publishAskDesc', sent),
    ...(leftOut.length ? [t('publishLeftOut', { names: nameSome(leftOut) })] : []),
  ].join('\n\n')
  return confirm({ title: t('publishAsk', { name }), description, confirmLabel: t('publishConfirm') })
}

const MOST_NAMES = 12

function nameSome(all: string[]): string {
  const names = all.slice(0, MOST_NAMES).join(', ')
  return all.length > MOST_NAMES ? t('andMore', { names, count: all.length - MOST_NAMES }) : names
}

function tellConflict(
  name: string,
  conflict: Failed & { remote_updated_at?: string; local_modified_at?: string },
) {
  const { error: message, remote_updated_at: remote, local_modified_at: local } = conflict
  const times = [
    remote && t('remoteTime', { time: showTime(remote) }),
    local && t('localTime', { time: showTime(local) }),
  ]
  toast.error(t('publishConflict', { message }), {
    description: times.filter(Boolean).join('\n'),
    duration: 30_000,
    action: { label: t('syncFirst'), onClick: () => void syncSkill(name) },
  })
}

export function showTime(time: string): string {
  const date = new Date(time)
  return Number.isNaN(date.getTime()) ? time : date.toLocaleString(texts.language)
}
