import type { Pictures } from './picture.ts'

export const pictures: Pictures = {
  'plugins-feishu': {
    async show({ page }) {
      await page.locator('.window-rail').getByRole('button', { name: '设置' }).click()
      await page.locator('.settings-menu').getByRole('button', { name: '插件' }).click()
      await page.getByText('Feishu').first().click()
      return page.locator('main, .settings-panel').last()
    },
  },
}
