import { expect, test } from 'vitest'
import { matchesKeys } from './matches-keys.ts'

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
