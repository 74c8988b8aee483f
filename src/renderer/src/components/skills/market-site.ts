import { ipcClient } from '../../base/ipc/ipc-client.ts'
import { openOutside } from '../../lib/open-outside.ts'

const DEFAULT_SITE = 'https://skillsmp.com'

/** Where a key to the directory is given out. The settings may name another address for it. */
export async function openMarketSite(page = ''): Promise<void> {
  const address = await ipcClient.invoke('SettingsFile.get', 'skillsMarketUrl')
  const site = typeof address === 'string' && address ? address.replace(/\/+$/, '') : DEFAULT_SITE
  await openOutside(site + page)
}

export const MARKET_DOMAIN = new URL(DEFAULT_SITE).host
