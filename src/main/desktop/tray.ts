/**
 * Answers undefined on each call, so callers manage without an icon.
 */
export interface TrayIcon {
  remove(): Promise<void>
}

export async function showTrayIcon(_actions: {
  onShow(): void
  onExit(): void
}): Promise<TrayIcon | undefined> {
  return undefined
}
