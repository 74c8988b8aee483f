/*
 * Runs the room rules against the real UI store without a browser: a plain event target takes the
 * window's place, and `resize` sets the width and announces it. Before each test the store goes
 * back to its initial state and `keepRoom` is started, which ties the store to `useRoom`. The
 * tests then drive the store's actions and compare the text from `look`, which joins what is open
 * with the pixels left for the conversation.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { useUIStore } from '../../stores/ui-store.ts'
import { useRoom } from './room.ts'

/**
 * Receives the listeners added through the global functions below, so events dispatched on it
 * reach them.
 */
const page = Object.assign(new EventTarget(), { innerWidth: 1280 })
vi.stubGlobal('addEventListener', page.addEventListener.bind(page))
vi.stubGlobal('removeEventListener', page.removeEventListener.bind(page))

function resize(width: number): void {
  // The width is set before the event, since a listener may read `innerWidth` as soon as it is
  // called.
  vi.stubGlobal('innerWidth', width)
  page.dispatchEvent(new Event('resize'))
}

// Static imports run before any statement here, so `keep-room.ts` is imported dynamically to load
// after the stubs are in place.
vi.stubGlobal('localStorage', { getItem: () => null, setItem: String })
const { keepRoom } = await import('./keep-room.ts')

const ui = useUIStore.getState
beforeEach(() => {
  // The store outlives each test, so what the last one opened has to be undone. The returned
  // `stop` runs after the test, or its listeners would pile up.
  useUIStore.setState(useUIStore.getInitialState())
  resize(1280)
  const stop = keepRoom()
  ui().navigateToSession()
  ui().setMode('tavrin')
  return stop
})

/** What is open, with a + where it lies over the page, and what all of it leaves for the conversation. */
function look(): string {
  const { over, widths } = useRoom.getState()
  const { leftSidebarOpen, previewPanelOpen, detailPanelOpen, rightPanelOpen } = ui()
  const open = {
    list: leftSidebarOpen && 280,
    preview: previewPanelOpen && Math.min(480, widths.preview),
    detail: detailPanelOpen && widths.detail,
    right: rightPanelOpen && widths.right,
  }
  const shown = Object.entries(open).filter(([, width]) => width)
  const beside = shown.filter(([place]) => !over[place as keyof typeof over])
  // Only what lies beside the conversation takes from it: at 1280 pixels, 1280 - 65 - 280 - 384 =
  // 551.
  const left = innerWidth - 65 - beside.reduce((sum, [, width]) => sum + Number(width), 0)
  return [...shown.map(([place]) => (over[place as keyof typeof over] ? `+${place}` : place)), left].join(' ')
}

const openFile = () => ui().openFilePreview('/notes.md')
const openDetails = () => ui().openDetailPanel({ type: 'team' })

// At 1600 pixels the preview is offered 320 + 179 = 499 but `look` caps it at 480, hence 519 and
// not 500. With the details open too, only 99 pixels are free for the list, which needs 280.
test.each([
  [1600, ['list right 871', 'list preview right 519', 'preview detail right 500']],
  [1280, ['list right 551', 'preview right 500', 'preview detail 500']],
  [1000, ['right 551', 'preview 500', 'preview +detail 500']],
])('in %i pixels the conversation keeps 500, and what had to go comes back', (width, seen) => {
  resize(width)
  const looks = [look()]
  openFile()
  looks.push(look())
  openDetails()
  looks.push(look())
  expect(looks).toEqual(seen)
  ui().closeDetailPanel()
  ui().closePreviewPanel()
  expect(look()).toBe(seen[0])
})

test('what is opened where it has no room lies over the page, until something is chosen in it', () => {
  resize(1000)
  openFile()
  ui().toggleRightPanel()
  expect(look()).toBe('preview +right 500')
  ui().openFilePreview('/other.md')
  expect(look()).toBe('preview 500')
  ui().toggleLeftSidebar()
  expect(look()).toBe('+list preview 500')
  page.dispatchEvent(Object.assign(new Event('keydown'), { key: 'Escape' }))
  expect(look()).toBe('preview 500')
})

// Below 1000 pixels nothing gets room beside the conversation, so 900 - 65 = 835 stays.
test('a narrow window begins with the conversation alone, whatever its mode brings along', () => {
  resize(900)
  expect(look()).toBe('835')
  ui().setMode('chat')
  ui().setMode('tavrin')
  expect(look()).toBe('835')
  resize(1280)
  expect(look()).toBe('list right 551')
})

test('full pages have the window for themselves, and give back the list that was there', () => {
  const list = () => ui().leftSidebarOpen
  const seen = [
    ui().openSettingsPage,
    ui().closePages,
    ui().toggleLeftSidebar,
    ui().openSettingsPage,
    ui().closePages,
  ]
  // Each step runs before the list is read, as array items are evaluated from left to right.
  expect(seen.map((step) => [step(), list()][1])).toEqual([false, true, false, false, false])
})
