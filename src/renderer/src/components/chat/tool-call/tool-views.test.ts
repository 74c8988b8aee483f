import { expect, test } from 'vitest'
import { openPage } from '#tests/support/page-modules.ts'

openPage('http://localhost/')
const { inputSummary } = await import('./tool-views.tsx')

test.each([
  ['Read', { file_path: 'C:\\proj\\docs\\notes.md' }, 'docs/notes.md'],
  ['Read', { file_path: '', path: 'a/b' }, ''],
  ['Bash', { command: '', timeout: 5 }, ''],
  ['Edit', { file_path: '/a/b/c.ts', explanation: '' }, 'b/c.ts — '],
  ['MultiEdit', { file_path: 'a.ts', edits: [{}, {}, {}] }, 'a.ts (3 edits)'],
  ['Glob', { path: 'src' }, 'src'],
  ['CronAdd', { schedule: { kind: 'cron', expr: '0 8 * * *' } }, 'cron'],
  ['CronAdd', { name: 'Mail', schedule: { kind: 'cron', expr: '0 8 * * *' } }, 'Mail (cron 0 8 * * *)'],
  ['TaskUpdate', { taskId: 'x', status: 'completed' }, '#x → completed'],
  ['AskUserQuestion', { questions: [] }, 'asking user...'],
  ['WebSearch', { query: 'x'.repeat(61) }, `${'x'.repeat(60)}…`],
  ['mcp__parts__list', { filter: { size: 4 } }, '{"size":4}'],
  ['mcp__parts__list', {}, ''],
])('%s %j: "%s"', (name, input, summary) => expect(inputSummary(name, input)).toBe(summary))
