/*
 * Pins down which parts of a message count as reminders: either spelling of the tag opens or
 * closes one, and an unclosed one stays.
 */
import { expect, test } from 'vitest'
import { extractPlainText } from './plain-text.ts'

test.each([
  ['<system-reminder>a</system-reminder>\n\nHello', 'Hello'],
  ['<system-remind>a</system-reminder>', ''],
  ['One <system-reminder>a</system-remind> two <system-reminder>b</system-reminder>', 'One two'],
  ['<system-reminder>never closed', '<system-reminder>never closed'],
])('%j is shown as %j', (content, shown) => expect(extractPlainText(content)).toBe(shown))
