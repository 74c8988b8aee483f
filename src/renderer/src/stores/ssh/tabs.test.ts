/*
 * Checks the pure functions behind the server page's tabs: which tab is active after a close, how
 * terminals are titled, and what a renamed file does to open tabs.
 */
import { expect, test } from 'vitest'
import { closeTab, fileTab, moveFiles, openTab, type SshTabs, titleTerminal } from './tabs.ts'

const terminal = (id: string, title = id) => ({ type: 'terminal' as const, id, connectionId: 'box', title })
/**
 * `openTab` serves as the reducer, so the last id opened is the active one.
 */
const open = (...ids: string[]): SshTabs =>
  ids.map((id) => terminal(id)).reduce<SshTabs>(openTab, { openTabs: [], activeTabId: null })

test.each([
  ['the next one takes the place of the one that is closed', 'b', 'b', 'c'],
  ['or the last one, where there is no next', 'c', 'c', 'b'],
  ['another one stays chosen', 'a', 'b', 'a'],
])('%s', (_name, active, closed, next) => {
  const tabs = { ...open('a', 'b', 'c'), activeTabId: active }
  expect(closeTab(tabs, closed).activeTabId).toBe(next)
  expect(closeTab(open('a'), 'a')).toEqual({ openTabs: [], activeTabId: null })
})

test('terminals of one server are numbered, and no two are called the same', () => {
  const tabs = [terminal('1', 'srv'), terminal('2', 'srv (2)')]
  // Both `srv` and `srv (2)` are taken, so counting goes on to 3. Without the first tab the bare
  // name is free again.
  expect(titleTerminal(tabs, 'srv')).toBe('srv (3)')
  expect(titleTerminal(tabs.slice(1), 'srv')).toBe('srv')
})

test('an open file that gets another name stays open under it, once', () => {
  const tabs = [fileTab('box', '/a.txt'), fileTab('box', '/b.txt'), fileTab('other', '/a.txt')]
  const move = (path: string) => (path === '/a.txt' ? '/b.txt' : undefined)
  // After the move the first two tabs share the id `file-box-/b.txt`, and one remains. The same
  // path on `other` is untouched.
  expect(moveFiles({ openTabs: tabs, activeTabId: 'file-box-/a.txt' }, 'box', move)).toEqual({
    openTabs: [tabs[1], tabs[2]],
    activeTabId: 'file-box-/b.txt',
  })
})
