/** Skills as the host knows them: the installed ones, and what can be found in the shared space and the market. */
import { create } from 'zustand'
import type { SkillFileEntry, SkillInfo, SkillSyncStatus } from '#shared/services/skills.ts'
import { ipcClient } from '../base/ipc/ipc-client.ts'
import { asFailed } from '../base/ipc/or-failed.ts'
import { recallSettingsSecrets, useSettingsStore } from './settings-store.ts'
import { explainSkillFailure } from './skills/explain-skill-failure.ts'
import { addPage, EMPTY_LIST, type MarketList, type MarketName } from './skills/market-list.ts'
import { keepUnsaved, recallUnsaved } from './skills/unsaved-texts.ts'

export type SkillsTab = 'shared' | 'installed' | 'market'

interface SelectedSkill {
  name: string
  /**
   * The stored text, undefined while it is being read. Once the user has changed it, the text with which his changes began.
   */
  content?: string | undefined
  files: SkillFileEntry[]
  /** Why it cannot be read. */
  error?: string | undefined
  /** The text with the user's unsaved changes, which stay while he looks at the preview. */
  edited?: string | undefined
  isEditing: boolean
}

interface SkillsState {
  skills: SkillInfo[]
  /** Until this is true, an empty list does not mean that there are no skills. */
  isLoaded: boolean
  /** Why they could not be listed. */
  error: string | undefined
  /** How each installed skill compares with the shared one of its name, as far as that is known. */
  syncStates: Record<string, SkillSyncStatus>
  /** Undefined until it is known whether there is a shared space, with which the page then begins. */
  activeTab: SkillsTab | undefined
  selected: SelectedSkill | null
  lists: Record<MarketName, MarketList>
}

interface SkillsActions {
  loadSkills(): Promise<void>
  /** Sends one request for each skill, and is therefore called only when the page opens and after a change. */
  checkAllSyncStatus(): Promise<void>
  setActiveTab(tab: SkillsTab): void
  selectSkill(name: string | null): Promise<void>
  /** Reads the selected skill again after it was changed elsewhere. The user's unsaved changes stay. */
  readAgain(): Promise<void>
  setEditing(isEditing: boolean): void
  setEditContent(text: string): void
  dropEdits(): void
  /** Answers the reason of a failure; the changed text then stays. */
  saveSkill(): Promise<string | undefined>
  deleteSkill(name: string): Promise<string | undefined>
  /** Loads the first page of the skills that fit a text, or the next page. */
  loadMarket(market: MarketName, wish?: { query?: string; more?: boolean }): Promise<void>
}

/** A later search makes the answer to an earlier one void. */
const searches: Partial<Record<MarketName, AbortController>> = {}
/**
 * A later check makes the answer to an earlier one void: many skills take a while, and one of them may have changed since.
 */
let statusCheck: AbortController | undefined

export const useSkillsStore = create<SkillsState & SkillsActions>()((set, get) => {
  const changeSelected = (name: string, change: Partial<SelectedSkill>) =>
    set(({ selected }) => (selected?.name === name ? { selected: { ...selected, ...change } } : {}))
  const changeList = (market: MarketName, change: Partial<MarketList>) =>
    set(({ lists }) => ({ lists: { ...lists, [market]: { ...lists[market], ...change } } }))

  return {
    skills: [],
    isLoaded: false,
    error: undefined,
    syncStates: {},
    activeTab: undefined,
    selected: null,
    lists: { shared: EMPTY_LIST, market: EMPTY_LIST },

    async loadSkills() {
      const skills = await ipcClient.invoke('SkillsService.listSkills').catch(asFailed)
      if (skills.error === undefined) set({ skills, isLoaded: true, error: undefined })
      else set({ isLoaded: true, error: explainSkillFailure(skills) })
    },

    async checkAllSyncStatus() {
      statusCheck?.abort()
      const check = new AbortController()
      statusCheck = check
      const answer = await ipcClient
        .invoke('SkillsService.checkAllSyncStatus', undefined, check.signal)
        .catch(asFailed)
      if (check.signal.aborted) return
      // Without a shared space, or when it does not answer, no skill has a known state, and the user is told nothing.
      set({ syncStates: answer.error === undefined ? answer.states : {} })
    },

    setActiveTab: (activeTab) => set({ activeTab }),

    async selectSkill(name) {
      set({ selected: name === null ? null : { name, files: [], isEditing: false } })
      if (name === null) return
      const { content, error, files } = await readWhole(name)
      const unsaved = error === undefined ? recallUnsaved(name) : undefined
      changeSelected(name, {
        content: unsaved?.origin ?? content,
        error,
        files,
        edited: unsaved?.text,
        isEditing: unsaved !== undefined,
      })
    },

    async readAgain() {
      const { selected } = get()
      // The skill is still being read for the first time.
      if (!selected || (selected.content === undefined && selected.error === undefined)) return
      const { name } = selected
      const { content, error, files } = await readWhole(name)
      const now = get().selected
      if (hasEdits(now)) return changeSelected(name, { files })
      // An open editor shows the new text, too.
      const edited = now?.edited === undefined ? undefined : content
      changeSelected(name, { content, error, files, edited })
    },

    setEditing(isEditing) {
      const { selected } = get()
      if (selected?.content === undefined) return
      changeSelected(selected.name, { isEditing, edited: selected.edited ?? selected.content })
    },

    setEditContent(edited) {
      const { selected } = get()
      if (selected?.content === undefined) return
      changeSelected(selected.name, { edited })
      keepUnsaved(selected.name, { text: edited, origin: selected.content })
    },

    dropEdits() {
      const { selected } = get()
      if (!selected) return
      changeSelected(selected.name, { edited: undefined, isEditing: false })
      keepUnsaved(selected.name, undefined)
      void get().readAgain()
    },

    async saveSkill() {
      const { selected } = get()
      if (!selected || !hasEdits(selected)) return undefined
      const { name, edited: content = '' } = selected
      const answer = await ipcClient.invoke('SkillsService.saveSkill', { name, content }).catch(asFailed)
      if (answer.error !== undefined) return explainSkillFailure(answer)
      changeSelected(name, { content })
      // Text that was typed meanwhile is not saved yet, and stays.
      if (get().selected?.edited === content) get().dropEdits()
      await get().loadSkills()
      return undefined
    },

    async deleteSkill(name) {
      const answer = await ipcClient.invoke('SkillsService.deleteSkill', { name }).catch(asFailed)
      if (answer.error !== undefined) return explainSkillFailure(answer)
      keepUnsaved(name, undefined)
      if (get().selected?.name === name) set({ selected: null })
      await get().loadSkills()
      return undefined
    },

    async loadMarket(market, { query = get().lists[market].query, more = false } = {}) {
      searches[market]?.abort()
      const search = new AbortController()
      searches[market] = search
      changeList(market, { query, isLoading: true, error: undefined })
      const { next, offline } = get().lists[market]
      const request = { query, offset: more ? next : 0 }
      const answer = await (market === 'shared'
        ? ipcClient.invoke('SkillsService.listMarketSkills', request, search.signal)
        : askMarket({ ...request, isOffline: more && offline !== undefined }, search.signal)
      ).catch(asFailed)
      if (search.signal.aborted) return
      changeList(market, addPage(get().lists[market], answer, more))
    },
  }
})

async function readWhole(name: string) {
  const [text, list] = await Promise.all([
    ipcClient.invoke('SkillsService.readSkill', { name }).catch(asFailed),
    ipcClient.invoke('SkillsService.listSkillFiles', { name }).catch(asFailed),
  ])
  const files = list.error === undefined ? list.files : []
  return text.error === undefined
    ? { content: text.content, files, error: undefined }
    : { content: undefined, files, error: explainSkillFailure(text) }
}

async function askMarket(
  request: { query: string; offset: number; isOffline: boolean },
  signal: AbortSignal,
) {
  await recallSettingsSecrets()
  const apiKey = useSettingsStore.getState().skillsMarketApiKey
  return ipcClient.invoke(
    'SkillsService.listMarketSkills',
    { ...request, provider: 'skillsmp', apiKey },
    signal,
  )
}

export const hasEdits = (selected: SelectedSkill | null): boolean =>
  selected?.edited !== undefined && selected.edited !== selected.content

/** A start step: agents and editors write skills, too. */
export function followSkills(): () => void {
  const load = () => {
    void useSkillsStore.getState().loadSkills()
    void useSkillsStore.getState().readAgain()
  }
  const first = requestIdleCallback(load)
  const stop = ipcClient.on('SkillsService.skillsChanged', load)
  return () => {
    cancelIdleCallback(first)
    stop()
  }
}
