/*
 * Mounts the provider dialog while the store's `settingsOpen` flag is set and clears the flag on
 * close.
 */
import { useUIStore } from '../../stores/ui-store.ts'
import { ProviderDialog } from './ProviderDialog.tsx'

export function QuickSettings() {
  const isOpen = useUIStore((state) => state.settingsOpen)
  return isOpen && <ProviderDialog onClose={() => useUIStore.getState().setSettingsOpen(false)} />
}
