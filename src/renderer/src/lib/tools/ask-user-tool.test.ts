/*
 * Calls AskUserQuestion through a registry and plays the user by writing to the question store and
 * to the queue of pending messages. A call stays open until answers for its own tool use id
 * arrive, its signal aborts or the user writes a message in its conversation. The tests therefore
 * start a call without awaiting it, act, and then await its text. What the tool throws comes back
 * from the registry as JSON with an `error` field.
 */
import { expect, test } from 'vitest'
import type { ChannelClient } from '#shared/channel/client.ts'
import { answerQuestions, noteBegunAnswers, useQuestionStore } from '../../stores/question-store.ts'
import { enqueuePendingSessionMessage } from '../agent/pending-messages.ts'
import { createToolRegistry } from '../agent/tool-registry.ts'
import { registerAskUserTools } from './ask-user-tool.ts'
import type { ToolContext } from './tool-types.ts'

const registry = createToolRegistry()
registerAskUserTools(registry)

const questions = [
  { question: 'Which colour?', options: [{ label: 'Red', description: 'warm' }, { label: 'Blue' }] },
  { question: 'Why?' },
]

/**
 * `context` is spread last, so a test can replace the id or the signal, or take the id away with
 * `undefined`.
 */
const ask = async (input: unknown, context: Partial<ToolContext> = {}) => {
  const answer = await registry.execute(
    'AskUserQuestion',
    { questions: input },
    // The tool asks the user and never the host, so `ipc` may be empty.
    { currentToolUseId: 'call', signal: new AbortController().signal, ipc: {} as ChannelClient, ...context },
  )
  return answer.content
}

test.each([
  ['all of them', { 0: ['Red', 'Blue'], 1: 'So' }, 'Q: Which colour?\nA: Red, Blue\n\nQ: Why?\nA: So'],
  ['the second alone', { 1: 'So' }, 'Q: Why?\nA: So'],
])('the model reads what the user answered: %s', async (_name, answers, text) => {
  const answered = ask(questions)
  // Answers for another id must not end this call, or the model would read "Wrong".
  answerQuestions('another call', { 0: 'Wrong' })
  answerQuestions('call', answers)
  expect(await answered).toBe(`User answered:\n\n${text}`)
})

test('a question ends with its own run and with no other', async () => {
  const [run, other] = [new AbortController(), new AbortController()]
  const stopped = ask(questions, { signal: run.signal })
  const waiting = ask(questions, { signal: other.signal, currentToolUseId: 'other call' })
  run.abort()
  expect(await stopped).toBe('{"error":"Aborted by user"}')
  // A signal that has already aborted ends a new call too, before anybody could answer it.
  expect(await ask(questions, { signal: run.signal })).toBe('{"error":"Aborted by user"}')
  // Empty answers also end the wait, but they leave nothing to tell, so the tool throws.
  answerQuestions('other call', {})
  expect(await waiting).toBe('{"error":"No answers provided"}')
})

test('whoever writes a message instead is not waited for', async () => {
  const answered = ask(questions, { sessionId: 'asked' })
  const write = (sessionId: string, source?: 'team') =>
    enqueuePendingSessionMessage(sessionId, { text: 'Red', images: [], ...(source && { source }) })
  // Neither of these two ends the wait: the first belongs to another conversation, and the second
  // has a `source`, so it does not count as the user's own message.
  write('other')
  write('asked', 'team')
  await Promise.resolve()
  expect(useQuestionStore.getState().waiting).toEqual({ call: 'asked' })
  write('asked')
  expect(await answered).toContain('written a message, which follows')
  expect(useQuestionStore.getState().waiting).toEqual({})

  const partly = ask(questions, { sessionId: 'partly' })
  // The first question has a pick and the second is untouched, so the model gets one answer and
  // then the sentence about the rest.
  noteBegunAnswers('call', { answers: [{ picks: ['Red'], text: '' }], position: 0 })
  enqueuePendingSessionMessage('partly', { text: 'Why not', images: [] })
  expect(await partly).toBe(
    'User answered:\n\nQ: Which colour?\nA: Red\n\nThe user has left the rest open and written a message, which follows.',
  )
})

test.each([
  ['no call to answer', questions, { currentToolUseId: undefined }, 'Missing tool use ID'],
  ['no question', [], {}, 'At least one question is required'],
  ['a bare text', ['Why?'], {}, 'Each question must be an object with a "question" text'],
  ['five questions', Array(5).fill(questions[0]), {}, 'Maximum 4 questions allowed'],
])('with %s nothing waits', async (_name, input, context, error) => {
  expect(await ask(input, context)).toBe(JSON.stringify({ error }))
})

test('in the chat of a bot the model asks in its reply', async () => {
  const [colour, reason] = questions
  // "Blue" is a bare label, which becomes an option without a description, so no round brackets
  // follow it in the reply.
  const asked = [{ ...colour, options: [colour?.options?.[0], 'Blue'] }, reason]
  expect(await ask(asked, { bot: { id: 'bot' } as ToolContext['bot'] })).toMatch(
    /in your reply message:\n- Which colour\? {2}\[Red \(warm\), Blue\]\n- Why\?\nWait for the user to respond before proceeding\.$/,
  )
})
