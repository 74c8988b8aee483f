/*
 * Checks the summary line of a tool call and the text of a failed one, in English and in Chinese.
 * The modules under test are loaded only once a page is open. They share one language through
 * `texts`, so the tables set it in each case before they ask for a text.
 */
import { expect, test } from 'vitest'
import { openPage } from '#tests/support/page-modules.ts'

// Has to come before the imports below: a static import would be run ahead of this call, so they
// are awaited instead.
openPage('http://localhost/')
const { inputSummary } = await import('./tool-views.tsx')
const { failureText } = await import('./failure-text.ts')
const { texts } = await import('../../../locales/texts.ts')
const inLanguage = (language: string) => texts.changeLanguage(language)

// An empty field still counts as given: with `file_path: ''` the summary stays empty and `path` is
// not tried. Names without a view, such as WebSearch, show their first field, where 61 letters
// become 60 and an ellipsis.
test.each([
  ['Read', { file_path: 'C:\\proj\\docs\\notes.md' }, 'docs/notes.md'],
  ['Read', { file_path: '', path: 'a/b' }, ''],
  ['Bash', { command: '', timeout: 5 }, ''],
  ['Edit', { file_path: '/a/b/c.ts', explanation: '' }, 'b/c.ts — '],
  ['MultiEdit', { file_path: 'a.ts', edits: [{}, {}, {}] }, 'a.ts (3 edits)'],
  ['Glob', { path: 'src' }, 'src'],
  ['OpenPreview', { file_path: '/home/anna/projects/shop/data.csv' }, 'shop/data.csv'],
  ['CronAdd', { schedule: { kind: 'cron', expr: '0 8 * * *' } }, 'cron'],
  ['CronAdd', { name: 'Mail', schedule: { kind: 'cron', expr: '0 8 * * *' } }, 'Mail (cron 0 8 * * *)'],
  ['TaskUpdate', { taskId: 'x', status: 'completed' }, '#x → completed'],
  ['AskUserQuestion', { questions: [] }, 'asking user...'],
  ['WebSearch', { query: 'x'.repeat(61) }, `${'x'.repeat(60)}…`],
  ['mcp__parts__list', { filter: { size: 4 } }, '{"size":4}'],
  ['mcp__parts__list', {}, ''],
])('%s %j: "%s"', async (name, input, summary) => {
  await inLanguage('en')
  expect(inputSummary(name, input)).toBe(summary)
})

// Sets no language, and so keeps the English of the table above.
test('a job that was removed is named, once its name is known', () => {
  const removed = { name: 'Daily "report"', prompt: 'Go' }
  const line = (output?: string) => inputSummary('CronRemove', { jobId: 'cron-1' }, output)
  expect(line()).toBe('remove: cron-1')
  expect(line(JSON.stringify({ success: true, removed }))).toBe('remove: Daily "report"')
})

// An interval is given in milliseconds: 1,800,000 of them are 30 minutes.
test.each([
  ['CronAdd', { name: '喝水', schedule: { kind: 'every', every: 1_800_000 } }, '喝水（每 30 分钟）'],
  ['MultiEdit', { file_path: 'a.ts', edits: [{}, {}] }, 'a.ts（2 处修改）'],
  ['Grep', { pattern: 'const' }, '搜索：const'],
  ['TaskList', {}, '列出任务'],
])('in Chinese, %s %j: "%s"', async (name, input, summary) => {
  await inLanguage('zh')
  expect(inputSummary(name, input)).toBe(summary)
})

test.each([
  ['ENOENT', "ENOENT: no such file or directory, stat '/a'", '此路径下没有文件。'],
  ['badPattern', 'Invalid regex pattern: SyntaxError', '正则表达式无效。'],
  ['noTask', 'Task "9" not found', '找不到此任务。'],
  ['denied', 'Permission denied by user', '用户拒绝了该操作'],
  ['other', 'Error: Something else', 'Something else'],
])('who reads only Chinese learns first why a call failed: %s', async (reason, error, text) => {
  await inLanguage('zh')
  // Only the first line is compared, since the failure's own text may follow below it.
  expect(failureText({ reason, error }).split('\n')[0]).toBe(text)
  await inLanguage('en')
  // In English, the failure's own text says the same, and is not repeated.
  if (reason !== 'ENOENT') expect(failureText({ reason, error })).not.toContain('\n')
})
