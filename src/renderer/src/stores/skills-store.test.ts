/*
 * Pages through a market list that grows at its head after each page is read, using the real store
 * against a started code host and application. The store asks for pages by offset, so each
 * insertion makes the next page repeat a skill. The result must still hold each author once and in
 * order.
 */
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { DIRECTORY_KEY, startCodeHost } from '#tests/peers/skills/code-host.ts'
import { startApplicationForPage } from '#tests/support/page-modules.ts'

test('a market that moves on while it is read is read to its end, and each author keeps a skill of the same name', async () => {
  const host = await startCodeHost()
  const app = await startApplicationForPage()
  try {
    await writeFile(join(app.dataDir, 'settings.json'), JSON.stringify({ skillsMarketUrl: host.address }))
    const { loadFallbackKey, useSettingsStore } = await import('./settings-store.ts')
    loadFallbackKey()
    await useSettingsStore.persist.rehydrate()
    const { useSkillsStore } = await import('./skills-store.ts')
    useSettingsStore.setState({ skillsMarketApiKey: DIRECTORY_KEY })
    const entries = Array.from({ length: 120 }, (_, index) => ({ name: 'pdf', author: `author-${index}` }))
    host.entries.push(...entries)

    const read = async (more: boolean) => {
      await useSkillsStore.getState().loadMarket('market', { more })
      // A new entry at the top moves the last skill of this page to the next one.
      host.entries.unshift({ name: 'new', author: `author-${host.entries.length}` })
      // The store sets `total` to the number of skills held once the last page is in, so equality
      // means the end.
      const { skills, total } = useSkillsStore.getState().lists.market
      return skills.length < total
    }
    // Page 0 starts afresh and later ones continue. The limit of four ends the loop even if the
    // list never does.
    for (let page = 0; page < 4 && (await read(page > 0)); page++);
    expect(useSkillsStore.getState().lists.market.skills.map(({ owner }) => owner)).toEqual(
      entries.map(({ author }) => author),
    )
  } finally {
    await Promise.all([app.close(), host.close()])
  }
})
