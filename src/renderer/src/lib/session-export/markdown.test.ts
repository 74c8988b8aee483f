/*
 * Pins down the exact Markdown for blocks and for a whole conversation, blank lines included. The
 * table feeds single blocks to contentToMarkdown; the other tests pass complete sessions through
 * sessionToMarkdown, once to compare the full text and once to see that sheer size does not break
 * it.
 */
import { expect, test } from 'vitest'
import { openPage } from '#tests/support/page-modules.ts'
import type { ContentBlock } from '../../base/api/messages.ts'

openPage('http://localhost/')
/**
 * Imported dynamically because a static import would be evaluated before openPage has run.
 */
const { contentToMarkdown, sessionToMarkdown } = await import('./markdown.ts')

test.each<[string, ContentBlock[], string]>([
  [
    'texts and calls, without thinking',
    [
      { type: 'thinking', thinking: 'hm' },
      { type: 'text', text: 'Look:' },
      { type: 'tool_use', id: '1', name: 'Read', input: { path: 'a' } },
    ],
    'Look:\n\n**Tool Call: `Read`**\n```json\n{\n  "path": "a"\n}\n```',
  ],
  ['a task without words', [{ type: 'tool_use', id: '1', name: 'Task', input: {} }], '**🧠 Task: `?`** — '],
  [
    'a result with a fence of its own',
    [{ type: 'tool_result', toolUseId: '1', content: '````\nx\n````', isError: true }],
    '**Tool Result** (error):\n`````\n````\nx\n````\n`````',
  ],
  [
    'an empty result',
    [{ type: 'tool_result', toolUseId: '1', content: [] }],
    '**Tool Result** (success):\n```\n[Image]\n```',
  ],
])('%s', (_name, content, markdown) => expect(contentToMarkdown(content)).toBe(markdown))

test('a conversation with its tokens, without system messages and what was put in other words', () => {
  // Built from local time parts and formatted with the machine's own locale, so the expectation
  // holds in every time zone.
  const at = new Date(2026, 0, 2, 3, 4).getTime()
  const time = new Date(at).toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' })
  const markdown = sessionToMarkdown({
    id: 's',
    title: 'Work',
    mode: 'code',
    createdAt: at,
    updatedAt: at,
    workingFolder: '/w',
    messageCount: 3,
    messagesLoaded: true,
    messages: [
      { id: '1', role: 'system', content: 'reminder', createdAt: at },
      { id: '1a', role: 'user', content: 'Hj', createdAt: at, state: 'replaced' },
      { id: '2', role: 'user', content: 'Hi', createdAt: at },
      {
        id: '3',
        role: 'assistant',
        content: 'Hello',
        createdAt: at,
        usage: { inputTokens: 5, outputTokens: 2, cacheReadTokens: 4, reasoningTokens: 0 },
      },
    ],
  })
  const date = new Date(at).toLocaleString()
  // Two of the four messages count, since the system one and the replaced one drop out;
  // messageCount plays no part. Reasoning tokens of 0 are not mentioned.
  expect(markdown).toBe(`# Work

- **Mode**: 编程
- **Messages**: 2
- **Created**: ${date}
- **Updated**: ${date}
- **Working Folder**: \`/w\`

---

## User <sub>${time}</sub>

Hi

## Assistant <sub>${time}</sub>

Hello

<sub>Tokens: 5 in / 2 out / 4 cached</sub>

---

**Total tokens**: 7 (5 input + 2 output | 4 cache read)
`)
})

// Passing this many lines or matches as the arguments of a single call, as in push(...lines) or
// Math.max(...lengths), can exceed the engine's limit and throw a RangeError.
test('a conversation of many years', () => {
  const message = { id: 'm', role: 'assistant' as const, createdAt: 1 }
  const answers = Array.from({ length: 100_000 }, () => ({ ...message, content: 'Yes.' }))
  // Gives 200,000 separate runs of three backquotes, all of which the fence has to measure.
  const fences: ContentBlock[] = [{ type: 'tool_result', toolUseId: 'c', content: '```\n'.repeat(200_000) }]
  const messages = [...answers, { ...message, content: fences }]
  const session = {
    id: 's',
    title: 's',
    mode: 'chat' as const,
    createdAt: 1,
    updatedAt: 1,
    messagesLoaded: true,
  }
  const markdown = sessionToMarkdown({ ...session, messages, messageCount: messages.length })
  expect(markdown.match(/^Yes\.$/gm)).toHaveLength(answers.length)
})
