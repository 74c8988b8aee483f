/*
 * Checks which source viewSubAgentRun trusts for a card, the stored output or the live record, and
 * which state follows from it. Each case pairs a call with a record or none. The texts of
 * formatElapsed are checked at the end.
 */
import { expect, test } from 'vitest'
import { writeSubAgentHeader } from '../../../lib/agent/sub-agents/meta.ts'
import type { SubAgentState } from '../../../stores/agent/sub-agents.ts'
import { formatElapsed } from '../format-elapsed.ts'
import { viewSubAgentRun } from './sub-agent-run.ts'

/**
 * The call in here is still "running", yet the first case expects "completed": a stored call
 * counts as completed unless its status is "error".
 */
const header = writeSubAgentHeader(
  { iterations: 2, elapsed: 1500, usage: { inputTokens: 1, outputTokens: 1 } },
  [{ id: 'c', name: 'Read', input: {}, status: 'running' }],
)
/**
 * The values differ from the header's on purpose of telling the sources apart: 3000 - 1000 gives
 * 2000 ms here, against 1500 in the header.
 */
const record: SubAgentState = {
  name: 'CodeSearch',
  toolUseId: 't',
  sessionId: 's',
  isRunning: false,
  iteration: 1,
  toolCalls: [],
  streamingText: 'So far',
  startedAt: 1000,
  completedAt: 3000,
}

const ended = { output: undefined, status: 'unknown', isLive: false } as const
const live = { ...ended, isLive: true }

// Each row holds the name, the arguments and the expected part of the view. The cut header yields
// no result, so the text and the 2000 ms must come from the record.
test.each<[string, Parameters<typeof viewSubAgentRun>, object]>([
  [
    'a result',
    [{ ...ended, output: `${header}Found.` }, record],
    { state: 'done', text: 'Found.', iterations: 2, elapsed: 1500, toolCalls: [{ status: 'completed' }] },
  ],
  [
    'a failure',
    [
      {
        ...{ ...ended, output: `${header}{"error":"No key"}` },
        failure: { reason: 'subAgent', error: 'No key' },
      },
      record,
    ],
    { state: 'failed', text: 'No key' },
  ],
  [
    'what is known when the header was cut',
    [{ ...ended, output: header.slice(0, 40) }, record],
    { state: 'stopped', text: 'So far', elapsed: 2000 },
  ],
  ['what a stopped one had written', [ended, record], { state: 'stopped', text: 'So far' }],
  ['that no place is free yet', [{ ...live, status: 'running' }, undefined], { state: 'waiting' }],
  ['no state while its task arrives', [{ ...live, status: 'streaming' }, undefined], { state: undefined }],
])('a card shows %s', (_name, given, expected) => {
  // toMatchObject compares just the fields that a row names, so other fields of the view may
  // change unnoticed.
  expect(viewSubAgentRun(...given)).toMatchObject(expected)
})

test.each([
  [850, '850ms'],
  [12_340, '12.3s'],
  [59_960, '1m0s'],
  [119_600, '2m0s'],
])('%d ms read %s', (ms, text) => expect(formatElapsed(ms)).toBe(text))
