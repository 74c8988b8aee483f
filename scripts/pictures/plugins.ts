import type { AgentWindow } from '#tests/support/agent-window.ts'
import type { Pictures } from './picture.ts'

/** Fills in a bot's settings as its owner would, without connecting the bot. */
async function fillIn({ page }: AgentWindow, bot: string, fields: Record<string, string>) {
  await page.locator('.window-rail').getByRole('button', { name: '设置' }).click()
  await page.locator('.settings-menu').getByRole('button', { name: '插件' }).click()
  await page.locator('.config-list').getByRole('button', { name: bot }).click()
  const config = page.locator('.config')
  // Bots that are switched on are started soon after the application. This one is switched on later, since it would fail
  // without its keys.
  await page.waitForTimeout(3000)
  await config.locator('header').getByRole('switch').click()
  for (const [label, text] of Object.entries(fields)) await config.getByLabel(label).fill(text)
  // Clicks elsewhere, since neither the focus of the last field nor a notice belongs to the picture.
  await config.locator('h3').click()
  // The bot's folder is that of a test, so the picture shows another one.
  await config
    .getByText('/.Zenthari/plugins/')
    .evaluate((link) =>
      link.replaceChildren((link.textContent ?? '').replace(/.*(?=\/\.Zenthari)/, '/home/linxiao')),
    )
  return config
}

export const pictures: Pictures = {
  'plugins-feishu': {
    size: { width: 1280, height: 545 },
    show: (window) =>
      fillIn(window, 'Feishu Bot', {
        机器人名称: '订单助手',
        'App ID': 'cli_a5c91f07d2b8500e',
        'App Secret': 'wQ7mT2xV9bLr4KdYc8NfZs1HpJ6gUe3A',
        系统提示词:
          '根据订单表回答关于订单和交货的问题。使用提问者的语言，最多五句话。找不到订单时，请直接说明，并询问订单号。',
      }),
  },

  'plugins-telegram': {
    size: { width: 1280, height: 545 },
    show: (window) =>
      fillIn(window, 'Telegram Bot', {
        机器人名称: '订单助手',
        botToken: '7204918365:AAHk2vQx9LmTz4RbWc7NfYs1PdJ6gUe3KoE',
        wsUrl: 'ws://127.0.0.1:8787/t8Kq2Zx7Wm4Rb9Vd',
        系统提示词: '根据订单表回答关于订单和交货的问题。',
      }),
  },

  'plugins-permissions': {
    size: { width: 1280, height: 1500 },
    margin: 12,
    async show(window) {
      // Hides the lines that part this section from what stands above and below.
      await window.page.addStyleTag({ content: '.bot > * { border-color: transparent !important }' })
      const config = await fillIn(window, 'Feishu Bot', { 机器人名称: '订单助手' })
      const permissions = config.getByRole('region', { name: '安全与权限' })
      await permissions.getByLabel('允许读取的路径').fill('/home/linxiao/订单资料')
      await permissions.getByRole('button', { name: '添加' }).click()
      return permissions
    },
  },
}
