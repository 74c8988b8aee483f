/*
 * Runs findApprovalNeed over a table of situations, with 'Bash' as the called tool in every row.
 * The rows pin down precedence: 'each time', whether the call demands it or holdsChat brings it
 * about, wins over both autoApprove and an earlier yes to the tool.
 */
import { expect, test } from 'vitest'
import { findApprovalNeed } from './approval-need.ts'
import type { ApprovalNeed } from './tool-calls.ts'

const ask = { autoApprove: false }
const auto = { autoApprove: true }
const allowed = { approvedToolNames: ['Bash'] }

// Columns: title, the call's own requiresApproval, the situation, the expected answer.
test.each<[string, ApprovalNeed, Parameters<typeof findApprovalNeed>[1], ApprovalNeed]>([
  ['the first call of a tool', true, ask, true],
  ['a tool that was allowed for the task', true, { ...ask, ...allowed }, false],
  ['another tool than the allowed one', true, { ...ask, approvedToolNames: ['Write'] }, true],
  ['any call with the questions off', true, auto, false],
  ['what the user answers himself', 'each time', { ...ask, ...allowed }, 'each time'],
  ['what the user answers himself, with the questions off', 'each time', auto, 'each time'],
  ['a call after strangers were read', true, { ...ask, ...allowed, holdsChat: true }, 'each time'],
  [
    'a call after strangers were read, with the questions off',
    true,
    { ...auto, holdsChat: true },
    'each time',
  ],
])('%s', (_name, requiresApproval, situation, need) => {
  expect(findApprovalNeed({ name: 'Bash', requiresApproval }, situation)).toBe(need)
})
