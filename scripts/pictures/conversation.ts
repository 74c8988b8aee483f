/** One piece of work in two languages: at its end for the README, and while its tests run for the web site. */
import type { AgentWindow } from '#tests/support/agent-window.ts'
import { sendMessage } from '#tests/support/browser.ts'
import { fillWindow, type Work } from './fill-window.ts'
import type { Pictures } from './picture.ts'

/**
 * Leaves out what `showWork` sets itself, because icon, folder and files are the same in both
 * languages apart from the names of the tests.
 */
interface Texts extends Omit<Work, 'icon' | 'folder' | 'files'> {
  task: string
  /**
   * May hold Markdown, such as the table in both pictures. The model says it in the same answer
   * that makes the edit.
   */
  finding: string
  /** The names of the tests. The fourth one, if given, is still running in the picture. */
  tests: [string, string, string, string?]
  /**
   * This label and the next must match the buttons of the window in its own language, as
   * `showWork` finds them by name.
   */
  allow: string
  panel: string
  /**
   * Decides which moment the picture shows: with it, the work has ended and the output of the
   * command is opened; without it, the tests are still running.
   */
  result?: string
}

export const pictures: Pictures = {
  'front-page': {
    size: { width: 1240, height: 900 },
    alsoSmall: true,
    // Four tests and no result. `filesWith` lets the fourth one wait for 60 seconds, so the
    // picture has to be taken within that time, while the command still runs.
    show: (window) =>
      showWork(window, {
        locale: 'zh-CN',
        title: '东京客户的发票日期早一天',
        task: '东京客户的发票日期总是早一天。请找出原因并修复，测试必须通过。',
        finding: `日期取自 UTC 时间，所以东京上午 9:00 之前关闭的发票都早一天。改为按客户自己的时区计算：

| 关闭时间 | 客户所在地 | 发票上 | 应为 |
|---|---|---|---|
| 2 月 28 日 16:30 UTC | 柏林 | 2 月 28 日 | 2 月 28 日 |
| 2 月 28 日 16:30 UTC | 东京 | 2 月 28 日 | **3 月 1 日** |`,
        tests: [
          '柏林客户的发票带当天日期',
          '东京客户的发票带当天日期',
          '付款提醒与发票日期一致',
          '重新生成上月的 1,284 张发票',
        ],
        allow: '允许',
        panel: '切换面板',
        earlier: [
          [0, 'key', 18, '客户门户登录失败的原因分析'],
          [0, 'chart-bar', 26, '仓库季度数据汇总'],
          [0, 'languages', 8, '把报价单翻译成英文'],
          [1, 'message-circle', 6, '解释 async/await 的工作原理', 'chat'],
          [1, 'hard-drive', 112, '把夜间备份迁移到新的对象存储'],
          [1, 'file-text', 34, '整理供应商合同并提取付款条件'],
          [3, 'table', 22, '核对三月的银行流水'],
          [3, 'eye', 50, '结账表单的无障碍检查'],
          [4, 'message-circle', 8, '比较 REST 和 GraphQL', 'chat'],
          [5, 'mail', 14, '给老客户的涨价通知'],
          [6, 'cpu', 76, '导入程序为什么需要 4 GB 内存？'],
          [10, 'megaphone', 30, '发布说明的模板和语气'],
          [11, 'calculator', 46, '财务导出的舍入规则'],
          [13, 'search', 58, '带连字符的零件号搜索不到'],
          [15, 'shield-check', 40, '重构权限检查，保留旧接口'],
          [18, 'ship', 16, '一次性导入 2019 年送货单'],
          [21, 'flask-conical', 70, '偶尔失败的测试：事件的顺序'],
          [24, 'map-pin', 12, '香港地址没有邮政编码'],
        ],
      }),
  },
  conversation: {
    size: { width: 1240, height: 800 },
    language: 'en',
    lightOnly: true,
    // Three tests and a result: `filesWith` writes no slow test, so the command ends by itself and
    // the model can give its last answer.
    show: (window) =>
      showWork(window, {
        locale: 'en-US',
        title: 'Invoices dated one day early',
        task: 'Invoices for customers in Tokyo carry yesterday’s date. Find out why and fix it; the tests must pass.',
        finding: `The date is cut from the time in UTC, so every invoice closed in Tokyo before 9:00 is a day early. I take the customer’s own time zone instead:

| Closed at | Customer in | Printed | Right |
|---|---|---|---|
| 28 Feb, 16:30 UTC | Berlin | 28 Feb | 28 Feb |
| 28 Feb, 16:30 UTC | Tokyo | 28 Feb | **1 March** |`,
        tests: [
          'an invoice in Berlin has the day of Berlin',
          'an invoice in Tokyo has the day of Tokyo',
          'a reminder names the day of its invoice',
        ],
        allow: 'Allow',
        panel: 'Toggle Panel',
        result:
          'All three tests pass. Reminders carry the right date now too, since they take it from `invoiceDate`.',
        earlier: [
          [0, 'key', 18, 'Why customers cannot sign in'],
          [0, 'chart-bar', 26, 'Quarterly figures per supplier'],
          [1, 'message-circle', 6, 'Compare REST and GraphQL', 'chat'],
          [1, 'hard-drive', 112, 'Move the nightly backups'],
          [1, 'file-text', 34, '整理供应商合同并提取付款条件'],
          [3, 'table', 22, 'Check the bank statements'],
          [4, 'eye', 50, 'Checkout form for screen readers'],
          [6, 'cpu', 76, 'Why does the import need 4 GB?'],
          [10, 'megaphone', 30, 'Tone of the release notes'],
          [13, 'search', 58, 'Part numbers with hyphens'],
          [15, 'shield-check', 40, 'Simpler permission checks'],
          [21, 'flask-conical', 70, 'Flaky test: order of events'],
        ],
      }),
  },
}

/**
 * Prepares the window, lets the scripted model do the work, and opens what the picture is to show.
 * The script calls real tools on real files, so the names in it have to agree with those in
 * `filesWith`.
 */
async function showWork(window: AgentWindow, texts: Texts) {
  const { page, model } = window
  await fillWindow(window, {
    ...texts,
    icon: 'receipt',
    folder: 'harbor-billing',
    files: filesWith(texts.tests),
  })
  const search = (pattern: string) => ({ tool: 'Grep', input: { pattern } })
  const read = (file: string) => ({ tool: 'Read', input: { file_path: `billing/${file}` } })
  // `old_string` has to be the line in `filesWith` letter for letter, or there is nothing to
  // replace. The locale `sv-SE` writes dates as 2026-03-01, the form that the tests compare. Their
  // invoice closes at 16:30 UTC: 17:30 on 28 February in Berlin, but 1:30 on 1 March in Tokyo, so
  // the old code fails the second and third test and the new one passes all three.
  const edit = {
    file_path: 'billing/invoice-date.js',
    old_string: '  return invoice.closedAt.toISOString().slice(0, 10)',
    new_string:
      "  return new Intl.DateTimeFormat('sv-SE', { timeZone: account.zone }).format(invoice.closedAt)",
  }
  // Each inner list is one answer of the model: search, read, explain and edit, test, and report.
  // The result is split before each space, so `All three` comes as `All` and ` three`, with a
  // short delay after each piece. Every answer first reports its usage, with an input that grows
  // from 9200 by 900 a round to 12,800, and then waits 600 ms. The script must be set before the
  // message is sent.
  model.setScript(
    [
      [search('toISOString|DateTimeFormat'), search('invoiceDate\\('), search('zone')],
      [read('invoice-date.js'), read('reminder.js'), read('accounts.js'), read('invoice-date.test.js')],
      [{ text: texts.finding }, { tool: 'Edit', input: edit }],
      [{ tool: 'Bash', input: { command: 'node --test --test-reporter=spec' } }],
      (texts.result?.split(/(?= )/) ?? []).flatMap((text) => [{ text }, { delay: 12 }]),
    ].map((steps, round) => [{ usage: { input: 9200 + round * 900, output: 28 } }, { delay: 600 }, ...steps]),
  )
  await sendMessage(page, texts.task)
  // The work stands still until this question is answered; the click waits for the dialog to
  // appear.
  await page.getByRole('alertdialog').getByRole('button', { name: texts.allow }).click()
  // The first 20 characters are `All three tests pass`, which come early in the report. Without a
  // result, the name of the third test is awaited instead, because the fourth would take a minute.
  await page.getByText(texts.result?.slice(0, 20) ?? texts.tests[2]).waitFor()
  await page.getByRole('banner').getByRole('button', { name: texts.panel }).click()
  await page.getByRole('button', { name: 'invoice-date.js' }).click()
  // Opened only when the command has ended, so that its whole output can be seen.
  if (texts.result) await page.getByRole('button', { name: 'Bash' }).click()
  // Moves the pointer into the corner, so that no button looks hovered in the picture.
  await page.mouse.move(0, 0)
  return page
}

/** The files of the working folder. Their fault is a real one, and the tests really find it. */
const filesWith = ([berlin, tokyo, reminder, slow]: Texts['tests']) => ({
  'package.json': '{ "type": "module" }\n',
  'billing/accounts.js': `export const accounts = {
  berlin: { name: 'Nordlicht GmbH', zone: 'Europe/Berlin' },
  tokyo: { name: '東京海運株式会社', zone: 'Asia/Tokyo' },
}
`,
  'billing/invoice-date.js': `export function invoiceDate(invoice, account) {
  return invoice.closedAt.toISOString().slice(0, 10)
}
`,
  'billing/reminder.js': `import { invoiceDate } from './invoice-date.js'

export const remind = (invoice, account) => \`\${account.name}: \${invoiceDate(invoice, account)}\`
`,
  'billing/invoice-date.test.js': `import assert from 'node:assert/strict'
import { test } from 'node:test'
import { setTimeout } from 'node:timers/promises'
import { accounts } from './accounts.js'
import { invoiceDate } from './invoice-date.js'
import { remind } from './reminder.js'

const invoice = { closedAt: new Date('2026-02-28T16:30:00Z') }

test('${berlin}', () => assert.equal(invoiceDate(invoice, accounts.berlin), '2026-02-28'))
test('${tokyo}', () => assert.equal(invoiceDate(invoice, accounts.tokyo), '2026-03-01'))
test('${reminder}', () => assert.match(remind(invoice, accounts.tokyo), /2026-03-01/))
${slow ? `test('${slow}', () => setTimeout(60_000))` : ''}
`,
})
