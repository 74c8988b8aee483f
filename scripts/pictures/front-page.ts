/*
 * Plays one whole repair for a picture of the entire window: a small billing project is laid out,
 * the model is scripted to search, read, edit and test, and one message sets it going. The scene
 * then allows the request that comes up, waits for test output and opens the changed file.
 * Project, script and waits depend on each other's exact texts, so a change in one usually needs
 * the same change in the others.
 */
import { sendMessage } from '#tests/support/browser.ts'
import { fillWindow } from './conversations.ts'
import type { Pictures } from './picture.ts'

/**
 * The tests turn on one moment, 2026-02-28T16:30Z. In Berlin it is 17:30 on the same day, in Tokyo
 * 01:30 on 1 March. Cutting the ISO text gives 2026-02-28 for both, so the second and third tests
 * fail until the scripted edit is made. The last test takes 60 seconds, which keeps the run going
 * while the picture is taken.
 */
const FILES = {
  'package.json': '{ "type": "module" }\n',
  'billing/accounts.js': `export const accounts = {
  berlin: { name: 'Nordlicht GmbH', zone: 'Europe/Berlin' },
  tokyo: { name: '東京海運株式会社', zone: 'Asia/Tokyo' },
}
`,
  'billing/invoice-date.js': `/** 发票上的日期，例如 2026-03-01。 */
export function invoiceDate(invoice, account) {
  return invoice.closedAt.toISOString().slice(0, 10)
}
`,
  'billing/reminder.js': `import { invoiceDate } from './invoice-date.js'

export const remind = (invoice, account) => \`您 \${invoiceDate(invoice, account)} 的发票尚未付款。\`
`,
  'billing/invoice-date.test.js': `import assert from 'node:assert/strict'
import { test } from 'node:test'
import { setTimeout } from 'node:timers/promises'
import { accounts } from './accounts.js'
import { invoiceDate } from './invoice-date.js'
import { remind } from './reminder.js'

const invoice = { closedAt: new Date('2026-02-28T16:30:00Z') }

test('柏林客户的发票带当天日期', () => assert.equal(invoiceDate(invoice, accounts.berlin), '2026-02-28'))
test('东京客户的发票带当天日期', () => assert.equal(invoiceDate(invoice, accounts.tokyo), '2026-03-01'))
test('付款提醒与发票日期一致', () => assert.match(remind(invoice, accounts.tokyo), /2026-03-01/))
test('重新生成上月的 1,284 张发票', () => setTimeout(60_000))
`,
}

export const pictures: Pictures = {
  'front-page': {
    size: { width: 1240, height: 900 },
    async show(window) {
      const { page, model } = window
      await fillWindow(window, {
        title: '东京客户的发票日期早一天',
        icon: 'receipt',
        folder: 'harbor-billing',
        files: FILES,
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
      })
      const read = (file: string) => ({ tool: 'Read', input: { file_path: `billing/${file}` } })
      // The order matters: the test run comes after the edit, so it sees the new code.
      // `old_string` repeats the line in `FILES` with its two leading blanks, since the edit looks
      // for that exact text. The `sv-SE` locale writes dates as 2026-03-01, the form that the
      // tests compare with.
      model.setScript([
        [
          { tool: 'Grep', input: { pattern: 'toISOString|DateTimeFormat' } },
          { tool: 'Grep', input: { pattern: 'invoiceDate\\(' } },
          { tool: 'Grep', input: { pattern: 'zone' } },
        ],
        [read('invoice-date.js'), read('reminder.js'), read('accounts.js'), read('invoice-date.test.js')],
        [
          {
            text: `日期取自 UTC 时间，所以东京上午 9:00 之前关闭的发票都早一天。改为按客户自己的时区计算：

| 关闭时间 | 客户所在地 | 发票上 | 应为 |
|---|---|---|---|
| 2 月 28 日 16:30 UTC | 柏林 | 2 月 28 日 | 2 月 28 日 |
| 2 月 28 日 16:30 UTC | 东京 | 2 月 28 日 | **3 月 1 日** |`,
          },
          {
            tool: 'Edit',
            input: {
              file_path: 'billing/invoice-date.js',
              old_string: '  return invoice.closedAt.toISOString().slice(0, 10)',
              new_string:
                "  return new Intl.DateTimeFormat('sv-SE', { timeZone: account.zone }).format(invoice.closedAt)",
            },
          },
        ],
        [{ tool: 'Bash', input: { command: 'node --test --test-reporter=spec' } }],
      ])
      await sendMessage(page, '东京客户的发票日期总是早一天。请找出原因并修复，测试必须通过。')
      await page.getByRole('alertdialog').getByRole('button', { name: '允许' }).click()
      // Waits for the third test's name and not for the end of the run, which the last test delays
      // by a minute, far beyond the 10 seconds that take-pictures.ts allows a wait by default.
      await page.getByText('付款提醒与发票日期一致').waitFor()
      await page.getByRole('banner').getByRole('button', { name: '切换面板' }).click()
      await page.getByRole('button', { name: 'invoice-date.js' }).click()
      await page.mouse.move(0, 0)
      // Returning the page makes the capture cover the full viewport of 1240 × 900.
      return page
    },
  },
}
