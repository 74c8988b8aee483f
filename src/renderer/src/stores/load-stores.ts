/**
 * Loads the stored state of the stores when a page begins. Importing a store loads nothing, so that its module can be used
 * without a host.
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
  // The key of the fallback provider is not waited for: a locked storage first asks the user to open it.
  loadFallbackKey()
  await Promise.all(loading)
}
