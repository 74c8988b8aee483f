/**
 * Reads what was kept of the stores. A page begins with it; importing a store reads nothing, so that its module
 * can be used without a host.
 */
import { useAgentStore } from './agent-store.ts'
import { useAuthStore } from './auth-store.ts'
import { useMcpStore } from './mcp-store.ts'
import { useProviderStore } from './provider-store.ts'
import { loadFallbackKey, useSettingsStore } from './settings-store.ts'
import { useTeamStore } from './team-store.ts'

const keptStores = [
  // The first screen waits for these two.
  useSettingsStore,
  useProviderStore,
  useAgentStore,
  useTeamStore,
  useAuthStore,
  useMcpStore,
]

export async function loadStores(): Promise<void> {
  const loading = keptStores.map(({ persist }) => persist.rehydrate())
  // Nobody waits for it here: a locked storage first asks the user to open it.
  loadFallbackKey()
  await Promise.all(loading)
}
