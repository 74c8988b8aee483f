/** Layout and navigation of the window. In memory only: every start begins from the values below. */
import { create } from 'zustand'
import { type PreviewPanelState, previewFile, type ViewMode } from './ui/preview.ts'

/** "tavrin" is the mode that the screen calls "Create": what is stored knows it by this name. */
export type WorkMode = 'chat' | 'tavrin' | 'code'

export type RightPanelTab = 'steps' | 'team' | 'files' | 'artifacts' | 'context' | 'skills' | 'plan' | 'cron'

export type DetailPanelContent =
  | { type: 'team' }
  | { type: 'subagent'; toolUseId: string }
  | { type: 'terminal'; processId: string }
  | { type: 'document'; content: string }
  | { type: 'report'; data: unknown }

export interface UIState {
  mode: WorkMode
  /** The selected item of the navigation rail. */
  activeNavItem: string
  leftSidebarOpen: boolean
  rightPanelOpen: boolean
  rightPanelTab: RightPanelTab
  /** The quick settings dialog; the full page is `settingsPageOpen`. */
  settingsOpen: boolean
  settingsPageOpen: boolean
  settingsTab: string
  /** The item that the user wants to set up there, such as the provider that lacks a key. */
  settingsItem: string | undefined
  skillsPageOpen: boolean
  translatePageOpen: boolean
  sshPageOpen: boolean
  shortcutsOpen: boolean
  /** Handed over to the composer, which takes it into its text and sets null. */
  pendingInsertText: string | null
  detailPanelOpen: boolean
  detailPanelContent: DetailPanelContent | null
  previewPanelOpen: boolean
  previewPanelState: PreviewPanelState | null
  selectedFiles: string[]
  planMode: boolean
  chatView: 'home' | 'session'
}

export interface UIActions {
  /** Opens the right panel for "tavrin" and closes it for the other modes. */
  setMode(mode: WorkMode): void
  setActiveNavItem(item: string): void
  toggleLeftSidebar(): void
  setLeftSidebarOpen(open: boolean): void
  toggleRightPanel(): void
  setRightPanelOpen(open: boolean): void
  setRightPanelTab(tab: RightPanelTab): void
  setSettingsOpen(open: boolean): void
  openSettingsPage(tab?: string, item?: string): void
  setSettingsTab(tab: string): void
  /** Closes the full pages, so that the chat behind them shows. */
  closePages(): void
  openSkillsPage(): void
  closeSkillsPage(): void
  openTranslatePage(): void
  closeTranslatePage(): void
  openSshPage(): void
  closeSshPage(): void
  setShortcutsOpen(open: boolean): void
  setPendingInsertText(text: string | null): void
  openDetailPanel(content: DetailPanelContent): void
  closeDetailPanel(): void
  /** Unlike `closeDetailPanel`, keeps what the panel shows for the next time that it opens. */
  setDetailPanelOpen(open: boolean): void
  openFilePreview(filePath: string, viewMode?: ViewMode, sshConnectionId?: string, heading?: string): void
  closePreviewPanel(): void
  setPreviewViewMode(viewMode: ViewMode): void
  setSelectedFiles(paths: string[]): void
  /** Shows the plan in the right panel. */
  enterPlanMode(): void
  /** Takes over the plan mode of the conversation that comes on screen. */
  showPlanMode(isOn: boolean): void
  exitPlanMode(): void
  navigateToHome(): void
  navigateToSession(): void
  /** Changes the view even behind a full page, which stays open. */
  setChatView(chatView: UIState['chatView']): void
}

/** The full pages take the place of the chat, so at most one of them is open. */
const NO_PAGE = {
  settingsPageOpen: false,
  skillsPageOpen: false,
  translatePageOpen: false,
  sshPageOpen: false,
}
const PAGES = Object.keys(NO_PAGE) as (keyof typeof NO_PAGE)[]

/** Whether a full page hides the chat, that is the conversation or the home page. */
export const isChatHidden = (ui: UIState) => PAGES.some((page) => ui[page])

/** Whether the active conversation is on screen. Otherwise it is only the one that the user comes back to. */
export const showsConversation = (ui: UIState) => !isChatHidden(ui) && ui.chatView === 'session'

/** A conversation in "chat" mode has no tools, and so nothing to show in the right panel. */
export const hasRightPanel = (ui: UIState) => showsConversation(ui) && ui.mode !== 'chat'

export const useUIStore = create<UIState & UIActions>()((set) => ({
  mode: 'chat',
  activeNavItem: 'chat',
  leftSidebarOpen: true,
  rightPanelOpen: false,
  rightPanelTab: 'steps',
  settingsOpen: false,
  settingsTab: 'general',
  settingsItem: undefined,
  ...NO_PAGE,
  shortcutsOpen: false,
  pendingInsertText: null,
  detailPanelOpen: false,
  detailPanelContent: null,
  previewPanelOpen: false,
  previewPanelState: null,
  selectedFiles: [],
  planMode: false,
  chatView: 'home',

  setMode: (mode) => set({ mode, rightPanelOpen: mode === 'tavrin' }),
  setActiveNavItem: (activeNavItem) => set({ activeNavItem, leftSidebarOpen: true }),
  toggleLeftSidebar: () => set(({ leftSidebarOpen }) => ({ leftSidebarOpen: !leftSidebarOpen })),
  setLeftSidebarOpen: (leftSidebarOpen) => set({ leftSidebarOpen }),
  toggleRightPanel: () => set(({ rightPanelOpen }) => ({ rightPanelOpen: !rightPanelOpen })),
  setRightPanelOpen: (rightPanelOpen) => set({ rightPanelOpen }),
  setRightPanelTab: (rightPanelTab) => set({ rightPanelTab }),

  setSettingsOpen: (settingsOpen) => set({ settingsOpen }),
  openSettingsPage: (settingsTab = 'general', settingsItem) =>
    set({ ...NO_PAGE, settingsPageOpen: true, settingsTab, settingsItem, leftSidebarOpen: false }),
  setSettingsTab: (settingsTab) => set({ settingsTab, settingsItem: undefined }),
  closePages: () => set(NO_PAGE),
  openSkillsPage: () => set({ ...NO_PAGE, skillsPageOpen: true, leftSidebarOpen: false }),
  closeSkillsPage: () => set({ skillsPageOpen: false }),
  openTranslatePage: () => set({ ...NO_PAGE, translatePageOpen: true, leftSidebarOpen: false }),
  closeTranslatePage: () => set({ translatePageOpen: false }),
  openSshPage: () => set({ ...NO_PAGE, sshPageOpen: true, leftSidebarOpen: false }),
  closeSshPage: () => set({ sshPageOpen: false }),
  setShortcutsOpen: (shortcutsOpen) => set({ shortcutsOpen }),
  setPendingInsertText: (pendingInsertText) => set({ pendingInsertText }),

  openDetailPanel: (detailPanelContent) => set({ detailPanelOpen: true, detailPanelContent }),
  closeDetailPanel: () => set({ detailPanelOpen: false, detailPanelContent: null }),
  setDetailPanelOpen: (detailPanelOpen) => set({ detailPanelOpen }),

  openFilePreview: (filePath, viewMode, sshConnectionId, heading) =>
    set({
      previewPanelOpen: true,
      previewPanelState: { ...previewFile(filePath, viewMode, sshConnectionId), ...(heading && { heading }) },
      selectedFiles: [filePath],
    }),
  closePreviewPanel: () => set({ previewPanelOpen: false, previewPanelState: null, selectedFiles: [] }),
  setPreviewViewMode: (viewMode) =>
    set(({ previewPanelState }) => ({
      previewPanelState: previewPanelState && { ...previewPanelState, viewMode },
    })),

  setSelectedFiles: (selectedFiles) => set({ selectedFiles }),

  enterPlanMode: () => set({ planMode: true, rightPanelTab: 'plan', rightPanelOpen: true }),
  showPlanMode: (planMode) => set({ planMode }),
  exitPlanMode: () => set({ planMode: false }),
  navigateToHome: () => set({ ...NO_PAGE, chatView: 'home' }),
  navigateToSession: () => set({ ...NO_PAGE, chatView: 'session' }),
  setChatView: (chatView) => set({ chatView }),
}))
