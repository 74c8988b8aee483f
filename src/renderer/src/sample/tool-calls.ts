/*
 * Supplies fixed tool calls in the shape that the chat's tool call views take, from calls still
 * streaming to finished ones with results or errors. Finished calls are built by one helper, which
 * fills in the times, the status and a text output; calls in other states are written out, since
 * they have no end time. The two exported lists are plain data, made once when the module loads.
 */
import type { ToolCallView } from '../components/chat/tool-call/call-view.ts'

const FILE = "export const days = [7, 14, 30]\nexport const title = '付款提醒'"
const TIMES = { startedAt: 1000, completedAt: 1240 }
/**
 * Turns the output into text: a string stays as it is, anything else becomes JSON, so `{ success:
 * true }` is stored as `{"success":true}`. The status is `completed` even when the output holds an
 * `error` or an exit code of 2, so a failure can be told only from the output.
 */
const done = (name: string, input: ToolCallView['input'], output: unknown): ToolCallView => ({
  ...TIMES,
  toolUseId: name,
  name,
  input,
  status: 'completed',
  output: typeof output === 'string' ? output : JSON.stringify(output),
})
const edit = (lines: number, what: string) =>
  Array.from({ length: lines }, (_, line) =>
    line === 9 ? `  expect(mail).toContain(${what})` : `line ${line}`,
  ).join('\n')

/**
 * The two outputs differ in form: the first is the bare text of the file, the second has a line
 * number and a tab before each line. Its numbers 10 and 11 follow from an offset of 10 and a limit
 * of 2.
 */
export const READS = [
  done('Read', { file_path: '/work/reminders/send.ts' }, FILE),
  done('Read', { file_path: '/work/reminders/催款函.ts', offset: 10, limit: 2 }, '10\tone\n11\ttwo'),
]

/**
 * The same tool can appear in several states, so compare entries by status as well as by name.
 * `Write` is there finished with 120 lines and still streaming, `Bash` with an exit code and
 * running with partial output. The open `AskUserQuestion` carries its questions in the input, one
 * of them without options, while the answered one has an empty input and keeps question and answer
 * in the output text.
 */
export const CALLS: ToolCallView[] = [
  { name: 'Grep', input: {}, status: 'streaming' },
  { name: 'WebSearch', input: { query: 'daylight saving' }, status: 'pending_approval' },
  { name: 'mcp__warehouse__list_parts', input: { shelf: 4, tags: ['a', 'b'] }, status: 'unknown' },
  done(
    'Read',
    { file_path: '/work/sent.ts' },
    { error: "ENOENT: no such file or directory, open '/work/sent.ts'" },
  ),
  done(
    'Grep',
    { pattern: 'remind', include: '*.ts' },
    {
      results: [
        {
          file: 'src/reminders/send.ts',
          line: 12,
          text: 'export function sendReminder(customer: Customer) {',
        },
        { file: 'src/reminders/send.ts', line: 140, text: '  remind(customer)' },
        { file: 'src/jobs/daily.ts', line: 3, text: "import { sendReminder } from '../reminders/send.ts'" },
      ],
    },
  ),
  done('Glob', { pattern: 'scans/**/*.pdf' }, ['scans/2019/a.pdf', 'scans/2019/发票.pdf']),
  done('LS', { path: '/work' }, [
    { name: 'README.md', type: 'file', path: '/work/README.md' },
    { name: 'src', type: 'directory', path: '/work/src' },
  ]),
  done(
    'TaskList',
    {},
    {
      tasks: [
        { id: '1', subject: 'Find what sends reminders', status: 'completed' },
        { id: '2', subject: 'Make sure that each goes out once', status: 'in_progress', owner: 'tests' },
        { id: '3', subject: '测试夏令时切换', status: 'pending' },
      ],
    },
  ),
  done('WebSearch', { query: 'node-cron daylight saving twice' }, 'A long answer. '.repeat(60)),
  done(
    'CronAdd',
    {
      name: 'Reminders',
      schedule: { kind: 'every', every: 5_400_000, tz: 'Asia/Tokyo' },
      prompt: 'Send them',
    },
    'ok',
  ),
  done(
    'Bash',
    { command: 'npx tsc --noEmit -p src/reminders', description: 'Check the types of the reminders' },
    {
      exitCode: 2,
      stdout: "send.ts(41,9): error TS2322: Type 'string | undefined' is not assignable to type 'string'.",
      stderr: '',
    },
  ),
  {
    name: 'Bash',
    toolUseId: 'live',
    input: { command: 'npm test' },
    status: 'running',
    output: '✓ one\n✓ two',
  },
  done(
    'Edit',
    { file_path: '/work/mail/发票通知.test.ts', old_string: edit(14, "'2025'"), new_string: edit(14, 'day') },
    { success: true },
  ),
  done('Write', { file_path: '/work/once-only.ts', content: edit(120, 'x') }, { success: true }),
  { name: 'Write', input: { file_path: '/work/growing.ts', content: FILE }, status: 'streaming' },
  done(
    'Edit',
    { file_path: '/work/send.ts', old_string: 'a', new_string: 'b' },
    { error: 'old_string not found in file' },
  ),
  done('TaskCreate', { subject: 'Write the missing cases' }, { success: true }),
  {
    name: 'AskUserQuestion',
    status: 'running',
    input: {
      questions: [
        {
          question: 'Which name should the folders of renamed suppliers carry?',
          options: [
            { label: 'The name on the note', description: 'Brinkmann & Söhne KG, as printed in 2019' },
            { label: 'The supplier’s name today', description: 'Nordhafen Logistik GmbH' },
            { label: '两个文件夹都建', description: '旧名称的文件夹只包含一个指向新文件夹的链接' },
          ],
        },
        { question: 'Anything else?' },
      ],
    },
  },
  done(
    'AskUserQuestion',
    {},
    'User answered:\n\nQ: Which name should the folders carry?\nA: The supplier’s name today',
  ),
]
