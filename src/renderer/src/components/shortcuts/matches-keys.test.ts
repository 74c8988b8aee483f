/*
 * Checks matchesKeys with presses written as short texts, first under the platform the tests run
 * on, then as on a Mac.
 */
import { expect, test, vi } from 'vitest'
import { matchesKeys } from './matches-keys.ts'

/**
 * The last word is the key with its case kept, the words before it are modifiers: "ctrl shift N"
 * gives key "N" with ctrlKey and shiftKey true.
 */
const press = (text: string) => {
  const names = text.split(' ')
  const key = names.pop() ?? ''
  return {
    key,
    ctrlKey: names.includes('ctrl'),
    metaKey: names.includes('cmd'),
    shiftKey: names.includes('shift'),
  }
}

test.each([
  ['Ctrl+N', 'ctrl n', true],
  ['Ctrl+N', 'cmd n', true],
  ['Ctrl+N', 'n', false],
  ['Ctrl+N', 'ctrl shift N', false],
  ['Ctrl+Shift+N', 'ctrl shift N', true],
  ['Ctrl+Shift+N', 'ctrl n', false],
  // With caps lock on.
  ['Ctrl+N', 'ctrl N', true],
  ['Ctrl+Shift+D', 'ctrl shift d', true],
  ['Ctrl+D', 'ctrl shift d', false],
  // As a German and a French keyboard report them.
  ['Ctrl+/', 'ctrl shift /', true],
  ['Ctrl+1/2/3', 'ctrl shift 2', true],
  ['Ctrl+↑/↓', 'ctrl ArrowDown', true],
  ['Ctrl+Shift+Del', 'ctrl Delete', false],
  ['Escape', 'Escape', true],
  ['Escape', 'ctrl Escape', false],
])('%s with %s: %s', (keys, pressed, expected) => expect(matchesKeys(keys, press(pressed))).toBe(expected))

test('on a Mac, Control stays with the text that is written', async () => {
  vi.stubGlobal('navigator', { userAgent: 'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)' })
  // Without the reset, the import below would return the module already loaded at the top,
  // evaluated before the user agent was replaced.
  vi.resetModules()
  const onMac = await import('./matches-keys.ts')
  vi.unstubAllGlobals()
  const presses = ['cmd d', 'ctrl d', 'ctrl cmd d']
  // The third press holds the Command key too, yet Control alone rules it out.
  expect(presses.map((pressed) => onMac.matchesKeys('Ctrl+D', press(pressed)))).toEqual([true, false, false])
  expect(onMac.matchesKeys('Escape', press('ctrl Escape'))).toBe(false)
})
