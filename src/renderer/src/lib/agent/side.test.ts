/*
 * Checks how `findSide` tells desk from chat: in a session with a `pluginId` the source of the
 * question decides, and a missing question counts for the chat.
 */
import { expect, test } from 'vitest'
import type { UnifiedMessage } from '../../base/api/messages.ts'
import type { Session } from '../../stores/chat/session.ts'
import { findSide, type Side } from './side.ts'

test.each<[string, Side, Partial<UnifiedMessage> | undefined]>([
  ['what somebody has written there', 'chat', { source: 'bot' }],
  ['a report of its team', 'chat', { source: 'team' }],
  ['nobody knows what', 'chat', undefined],
  ['what its owner has written in the window', 'desk', {}],
  ['what its owner has written during an answer', 'desk', { source: 'queued' }],
])("in the conversation of a bot's chat, %s is answered for the %s", (_name, side, question) => {
  expect(findSide({ pluginId: 'bot' } as Session, question as UnifiedMessage)).toBe(side)
  // Without a `pluginId` the same question is for the desk, whatever its source.
  expect(findSide({} as Session, question as UnifiedMessage)).toBe('desk')
})
