/*
 * Drives the window's store through its own actions and checks the layout that they leave. The
 * tests share one store, so its initial state is put back before each of them, while the steps
 * within a test build on one another.
 */
import { beforeEach, expect, test } from 'vitest'
import { useUIStore } from './ui-store.ts'

beforeEach(() => useUIStore.setState(useUIStore.getInitialState()))

// "site.html/readme" has its last dot in the folder's name, so the extension is ".html/readme",
// which no viewer claims.
test.each([
  ['REPORT.PDF', undefined, 'pdf', 'preview'],
  ['src/main.rs', undefined, 'fallback', 'code'],
  ['notes.md', 'code', 'markdown', 'code'],
  ['Makefile', undefined, 'fallback', 'code'],
  ['site.html/readme', undefined, 'fallback', 'code'],
  ['main.rs', 'preview', 'fallback', 'preview'],
] as const)('%s opens beside the chat', (filePath, viewMode, viewerType, shownAs) => {
  useUIStore.getState().openFilePreview(filePath, viewMode, '')
  expect(useUIStore.getState()).toMatchObject({
    previewPanelOpen: true,
    previewPanelState: {
      filePath,
      viewerType,
      viewMode: shownAs,
      sshConnectionId: undefined,
    },
  })
})

test('one full page takes the place of another, and going to the chat closes them all', () => {
  // This snapshot serves only for its actions; its flags go stale with the first step, so `pages`
  // reads the state anew.
  const ui = useUIStore.getState()
  const pages = () => {
    const { settingsPageOpen, skillsPageOpen, translatePageOpen, sshPageOpen, leftSidebarOpen } =
      useUIStore.getState()
    return [settingsPageOpen, skillsPageOpen, translatePageOpen, sshPageOpen, leftSidebarOpen]
      .map(Number)
      .join('')
  }
  const steps = [
    () => ui.openSettingsPage('provider'),
    ui.openSkillsPage,
    ui.openTranslatePage,
    ui.openSshPage,
    ui.navigateToSession,
    () => ui.setActiveNavItem('chat'),
    () => ui.openSettingsPage(),
    ui.navigateToHome,
  ]
  // Order matters: the sixth step reopens the sidebar, the seventh closes it again, and going home
  // leaves it closed.
  const seen = steps.map((step) => {
    step()
    return pages()
  })
  expect(seen).toEqual(['10000', '01000', '00100', '00010', '00000', '00001', '10000', '00000'])
  // Opening the settings without a tab has replaced "provider" by "general".
  expect(useUIStore.getState()).toMatchObject({ settingsTab: 'general', chatView: 'home' })
})

test('the right panel comes and goes with the mode, and shows a plan that is begun', () => {
  const ui = useUIStore.getState()
  const steps: [step: () => void, isOpen: boolean][] = [
    [() => ui.setMode('tavrin'), true],
    [() => ui.setMode('chat'), false],
    [ui.enterPlanMode, true],
    [ui.exitPlanMode, true],
    [() => ui.setMode('code'), false],
  ]
  for (const [step, isOpen] of steps) {
    step()
    expect(useUIStore.getState().rightPanelOpen, String(step)).toBe(isOpen)
  }
  // Neither leaving plan mode nor changing the mode touches the tab.
  expect(useUIStore.getState()).toMatchObject({ rightPanelTab: 'plan', planMode: false })
})
