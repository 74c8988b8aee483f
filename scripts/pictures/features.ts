/*
 * Brings the window into the state that each picture of a feature needs, and returns the part of
 * the page to be shown. The entries click and type as a user would, and wait for a text or a
 * button before they go on, since a key pressed too early would be lost. Where an agent takes
 * part, its answers are scripted before the message or click that asks for them. The constants at
 * the end hold the made-up plan, skill, review and invoices that fill the pictures.
 */
import { mkdir, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { Page } from 'playwright-core'
import type { AgentWindow } from '#tests/support/agent-window.ts'
import { composerOf } from '#tests/support/browser.ts'
import type { Pictures } from './picture.ts'

/**
 * A locator looks the element up when it is used, so this may be called before the panel is there.
 */
const panelOf = ({ page }: AgentWindow) => page.getByRole('complementary', { name: '助手的工作' })

export const pictures: Pictures = {
  'features-modes': {
    size: { width: 1010, height: 480 },
    async show({ page }) {
      await composerOf(page).waitFor()
      await page.keyboard.press('Control+n')
      await page.getByText('点击此处选择').waitFor()
      // The picture leaves out the shortcuts at the foot, which another page of the documentation explains.
      await page.addStyleTag({ content: '.home > :last-child { display: none !important }' })
      return page.locator('main.home')
    },
  },

  'features-ssh-folder': {
    options: {
      files: {
        'ssh.json': JSON.stringify({
          ssh: {
            groups: [],
            connections: [
              machine('计费服务器', 'billing.harbor.example', '/srv/billing'),
              machine('测试环境', 'staging.harbor.example', '~/workspace'),
            ],
          },
        }),
      },
    },
    margin: 12,
    // The name is matched by its beginning, so whatever follows it on the button does not matter.
    async show({ page }) {
      await page.getByRole('button', { name: /^选择工作目录/ }).click()
      await page.getByText('测试环境').waitFor()
      return page.locator('.ssh-folders')
    },
  },

  'features-plan': {
    size: { width: 1280, height: 556 },
    // The picture is taken while the plan waits for approval. The button is awaited for this
    // reason, and nobody clicks it.
    async show(window) {
      const { page, model, send } = window
      const plan = {
        title: '发票日期使用客户时区',
        summary: ['新增 dayIn(zone, at)', '发票和邮件改用它', '为三个时区加测试'],
        content: PLAN,
      }
      model.setScript([
        [{ tool: 'SavePlan', input: plan }, { tool: 'ExitPlanMode' }],
        [{ text: '计划已保存。' }],
      ])
      // The mode has to be chosen before the message goes out, so that the message is sent in it.
      await page.getByRole('button', { name: '计划', exact: true }).click()
      await send('东京客户的发票日期早一天。先给出计划。')
      await panelOf(window).getByRole('button', { name: '批准' }).waitFor()
      return panelOf(window)
    },
  },

  'features-job': {
    // The expression `0 8 * * 1-5` means 8:00 from Monday to Friday, just what the message asks
    // for. The picture shows the question about the job, which stays unanswered.
    async show({ page, model, send }) {
      const job = {
        name: '逾期发票',
        schedule: { kind: 'cron', expr: '0 8 * * 1-5' },
        prompt:
          '读取 billing/open.csv，列出逾期超过 14 天的发票：客户、金额、逾期天数。没有时只写“今天没有”。不要修改任何文件。',
      }
      model.setScript([{ tool: 'CronAdd', input: job }])
      await send('每个工作日早上 8 点，告诉我哪些发票逾期超过 14 天')
      return squareDialog(page, 'alertdialog')
    },
  },

  'features-mcp': {
    size: { width: 1280, height: 664 },
    async show({ page }) {
      await composerOf(page).waitFor()
      await page.keyboard.press('Control+,')
      await page.getByRole('button', { name: 'MCP 服务器' }).click()
      await page.getByRole('button', { name: '添加 MCP 服务器' }).click()
      await page.getByRole('dialog').getByLabel('名称').fill('订单资料')
      await page.getByRole('dialog').getByRole('button', { name: '添加服务器' }).click()
      // Found by the name typed into the dialog above, so the two texts have to stay equal.
      const config = page.getByRole('region', { name: '订单资料' })
      await config.getByLabel('命令').fill('npx')
      // `String.raw` keeps the backslash in the Windows path; an ordinary template would drop it.
      await config
        .getByLabel('参数')
        .fill(String.raw`-y @modelcontextprotocol/server-filesystem@2026.8.31 D:\订单`)
      // Takes the focus out of the field, so that no cursor shows in it.
      await config.locator('h3').click()
      return config
    },
  },

  'features-preview': {
    size: { width: 1290, height: 420 },
    async show({ page, folder }) {
      // Written before the tab with the files is opened, so that the entry is there to click.
      await writeFile(join(folder, '未付发票.csv'), INVOICES)
      await page.getByRole('tab', { name: '文件' }).click()
      await page.getByRole('treeitem', { name: '未付发票.csv' }).click()
      // Two rows of `INVOICES` have this state, and the last is RE-2042. Its cell is opened,
      // overwritten and confirmed with Enter.
      await page.getByText('逾期').last().dblclick()
      await page.keyboard.type('已付')
      await page.keyboard.press('Enter')
      await page.keyboard.press('Control+Shift+b')
      await page.keyboard.press('Control+b')
      // End moves the separator to the end of its range.
      await page.getByRole('separator', { name: '预览宽度' }).press('End')
      // Also waits until the new value is on the page.
      await page.getByText('已付').click()
      // Hides the notices: one about something that this machine lacks would cover the file.
      await page.addStyleTag({ content: '[data-sonner-toaster] { display: none }' })
      return page.locator('.window-panel', { has: page.locator('.preview-content') })
    },
  },

  'features-skill-review': {
    async show({ page, model, app }) {
      // The names are paths below the home of the application, so their folders are made first.
      // This happens before the dialog is opened, which has to offer the skill.
      for (const [name, text] of Object.entries(SKILL)) {
        await mkdir(dirname(join(app.home, name)), { recursive: true })
        await writeFile(join(app.home, name), text)
      }
      // The review is the model's answer, given as JSON text. Its `passed: true` belongs to the
      // label awaited below.
      model.setScript([{ text: JSON.stringify(REVIEW) }])
      await page.getByRole('button', { name: '技能', exact: true }).click()
      await page.getByText('我的技能', { exact: true }).click()
      await page.getByRole('button', { name: '添加技能' }).click()
      await page.getByRole('dialog').getByText('invoice-check').click()
      await page.getByRole('dialog').getByRole('button', { name: '选择', exact: true }).click()
      await page.getByText('已通过').waitFor()
      return squareDialog(page, 'dialog')
    },
  },
}

/** Makes the corners of a dialog square: in round ones, the page behind it would show. */
async function squareDialog(page: Page, role: 'dialog' | 'alertdialog') {
  await page.addStyleTag({ content: '.ui-dialog { border-radius: 0 !important }' })
  // The dialog's buttons come to life a moment after it.
  await page.waitForTimeout(1500)
  return page.getByRole(role)
}

/**
 * The host serves as the id too, so two machines in one list need different hosts.
 */
function machine(name: string, host: string, defaultDirectory: string) {
  return {
    ...{ id: host, name, host, defaultDirectory },
    ...{ port: 22, username: 'deploy', authType: 'agent' },
  }
}

const PLAN = `## 步骤

1. 在 \`billing/invoice-date.js\` 中加入 \`dayIn(zone, at)\`
2. 发票和邮件模板改用这个函数
3. 为东京、上海和柏林各加一个测试

## 风险

已寄出的发票不会重新计算。`

const SKILL = {
  'invoice-check/SKILL.md': `---
description: 检查发票的抬头、税号和金额
---
# 检查发票

1. 读取用户给出的发票。
2. 运行 \`node scripts/rates.mjs\`，取得当天汇率。
3. 用一张表列出问题，不修改发票。
`,
  'invoice-check/scripts/rates.mjs': `const answer = await fetch('https://rates.example/today')
console.log(await answer.text())
`,
}

const REVIEW = {
  summary: '按步骤检查发票，并读取汇率。',
  passed: true,
  risks: [
    {
      severity: 'warning',
      category: 'network',
      detail: '从网上读取当天汇率，不发送发票内容',
      file: 'scripts/rates.mjs',
      line: 1,
    },
  ],
}

/**
 * The two overdue invoices were due by mid-December 2026, the others fall due in January 2027. The
 * states are plain text and do not follow from the dates.
 */
const INVOICES = `发票号,客户,金额,开票日,到期日,状态,联系人
RE-2041,海港物流,4820.00,2026-11-26,2026-12-10,逾期,周敏
RE-2042,青木商店,960.00,2026-12-01,2026-12-15,逾期,青木 健
RE-2043,东岸仓储,12400.00,2026-12-09,2027-01-08,未付,陈立
RE-2044,林记茶行,380.00,2026-12-13,2027-01-12,未付,林晓
RE-2045,北辰设备,7150.00,2026-12-18,2027-01-17,未付,王维
RE-2046,海港物流,2300.00,2026-12-21,2027-01-20,未付,周敏
RE-2047,和合印刷,1085.00,2026-12-22,2027-01-21,未付,何平
`
