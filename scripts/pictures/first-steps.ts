/*
 * Drives the open application window into three states worth a picture, through the controls a
 * user would click, and hands back the element to capture. The two conversation scenes start from
 * the same invoice project and history; each sets the model's script before the step that makes
 * the model answer. The longer one continues in `sumUp`, which builds up a conversation and then
 * has it compressed.
 */
import type { AgentWindow } from '#tests/support/agent-window.ts'
import { sendMessage } from '#tests/support/browser.ts'
import { fillWindow, type Work } from './fill-window.ts'
import type { Pictures } from './picture.ts'

const INVOICES = {
  locale: 'zh-CN',
  title: '按月汇总发票',
  icon: 'receipt',
  folder: '/home/lin/发票/2025',
} as const

const EARLIER: Work['earlier'] = [
  [0, 'chart-bar', 26, '仓库季度数据汇总'],
  [0, 'file-text', 8, '把报价单翻译成英文'],
  [1, 'message-circle', 6, '解释 async/await 的工作原理', 'chat'],
  [1, 'file-text', 34, '整理供应商合同并提取付款条件'],
  [3, 'table', 22, '核对三月的银行流水'],
  [5, 'mail', 14, '给老客户的涨价通知'],
]

export const pictures: Pictures = {
  'configuration-switches': {
    async show({ page }) {
      await page.locator('.window-rail').getByRole('button', { name: '设置' }).click()
      const first = page.getByText('团队工具', { exact: true })
      // The ancestor axis counts outward from 团队工具, so `[1]` is the smallest div around it that
      // also contains 开发者模式.
      return first.locator('xpath=ancestor::div[contains(., "开发者模式")][1]')
    },
    margin: 16,
  },
  'tool-approval': {
    async show(window) {
      const { page, model } = window
      await fillWindow(window, { ...INVOICES, earlier: EARLIER })
      const command = 'node 汇总发票.mjs --year 2025 --out 2025-发票汇总.xlsx'
      model.setScript([{ tool: 'Bash', input: { command, description: '把发票按月写入表格' } }])
      await sendMessage(page, '把 2025 年的发票按月汇总成 Excel 表。')
      // The dialog is never answered here, so it is still open when the caller captures it.
      const dialog = page.getByRole('alertdialog')
      await dialog.waitFor()
      await page.waitForTimeout(3500)
      await dialog.getByRole('document').click()
      return dialog
    },
    margin: 20,
  },
  'context-summary': {
    async show(window) {
      await fillWindow(window, { ...INVOICES, earlier: EARLIER })
      return sumUp(window)
    },
    margin: [40, 12],
  },
}

async function sumUp({ page, model }: AgentWindow) {
  // Sixty lines, from 2025001 to 2025060, make each reply long.
  const list = Array.from({ length: 60 }, (_, index) => `- 发票 ${2025001 + index}：已读取`).join('\n')
  model.setScript([{ text: `${list}\n\n全部读完。` }])
  for (const text of ['先读取一到三月的发票。', '再读取四到六月的。', '七到九月呢？', '还有最后三个月。']) {
    await sendMessage(page, text)
    await page.getByRole('button', { name: '重试' }).last().waitFor()
  }
  // Replaces the invoice list before 确认压缩 is clicked, so that the compression is answered with the
  // summary.
  model.setScript([{ text: SUMMARY }])
  await page.getByRole('tab', { name: '上下文' }).click()
  await page.getByRole('button', { name: '压缩上下文' }).click()
  await page.getByRole('button', { name: '确认压缩' }).click()
  await page.getByRole('banner').getByRole('button', { name: '切换面板' }).click()
  const summary = page.locator('.ui-steps', { hasText: '以上内容已为模型压缩成摘要' })
  await summary.getByRole('button').first().click()
  await summary.scrollIntoViewIfNeeded()
  await page.mouse.move(0, 0)
  return summary
}

/**
 * Can stand below `sumUp` because that runs only when a scene is shown, after the whole module has
 * been evaluated. The 240 invoices are four messages times sixty lines, so change these numbers
 * together.
 */
const SUMMARY = `## 当前任务状态
- 已读取 2025 年全部 240 张发票，接下来按月写入表格

## 核心目标与约束
- 金额用公式求和，原来的 PDF 不要动

## 已知问题与错误
- 发票 2025117 是扫描件，金额由图片识别，需要你核对`
