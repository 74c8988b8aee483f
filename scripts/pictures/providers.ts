/*
 * Shows how model providers are set up, in three scenes that start from the settings button of the
 * window. `setUp` builds on `openProvider`, which goes the whole way through the menus each time,
 * so calls can follow one another wherever the last one ended.
 */
import type { Page } from 'playwright-core'
import type { Picture, Pictures } from './picture.ts'

/** The provider that is set up in the windows of these pictures. */
const GATEWAY: Picture['options'] = { names: { provider: '公司网关', model: 'qwen3-235b-a22b' } }

export const pictures: Pictures = {
  providers: {
    size: { width: 1112, height: 572 },
    options: GATEWAY,
    margin: 12,
    async show({ page }) {
      await setUp(page, 'DeepSeek')
      // Takes the focus out of the key field, so that no caret or focus ring gets into the
      // picture.
      await page.getByRole('heading', { name: 'AI 服务商' }).click()
      await page.locator('.config-columns').getByText('已启用', { exact: true }).scrollIntoViewIfNeeded()
      return page.locator('.config-columns')
    },
  },
  models: {
    options: GATEWAY,
    margin: 16,
    async show({ page }) {
      // Both providers come first, since the models chosen below belong to them.
      await setUp(page, 'DeepSeek')
      await setUp(page, 'OpenAI')
      await page.locator('.settings-menu').getByRole('button', { name: '模型配置' }).click()
      // Options are looked up in the whole page, and `last()` settles on one when several match
      // the name.
      const choose = async (field: string, model: string) => {
        await page.getByRole('combobox', { name: field }).click()
        await page.getByRole('option', { name: model }).last().click()
      }
      await choose('主模型', 'DeepSeek V3.2 (Chat)')
      await choose('翻译模型', 'DeepSeek V3.2 (Chat)')
      await choose('语音识别模型', 'GPT-4o Transcribe')
      await page.getByRole('heading', { name: '模型配置' }).click()
      return page.locator('.ui-form').first()
    },
  },
  'providers-custom': {
    options: GATEWAY,
    async show({ page }) {
      await openProvider(page, 'DeepSeek')
      await page.getByRole('button', { name: '添加自定义服务商' }).click()
      const dialog = page.getByRole('dialog')
      await dialog.getByLabel('服务商名称').fill('研发部推理服务')
      await dialog.getByLabel('API 代理地址').fill('https://llm.example.com/v1')
      // Only moves the focus off the address field; the dialog stays open and unsaved.
      await dialog.getByRole('heading').click()
      return dialog
    },
  },
}

/**
 * Clicks the switch without looking at its state, so it expects a provider that is still off; a
 * second call for the same one would turn it off again.
 */
async function setUp(page: Page, provider: string) {
  await openProvider(page, provider)
  const config = page.locator('section.config')
  await config.getByRole('switch').first().click()
  await config.getByLabel('API Key').first().fill('sk-7f1c93e0a2b84d5f9e6604c1d2ab3e58')
}

async function openProvider(page: Page, name: string) {
  await page.locator('.window-rail').getByRole('button', { name: '设置' }).click()
  await page.locator('.settings-menu').getByRole('button', { name: 'AI 服务商' }).click()
  // `exact` keeps out longer texts that merely contain the name, and `last()` picks one where the
  // name itself appears more than once.
  await page.locator('.config-columns').getByText(name, { exact: true }).last().click()
}
