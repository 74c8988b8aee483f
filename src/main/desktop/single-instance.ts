export async function claimSingleInstance(_dataDir: string, _onSecondStart: () => void): Promise<boolean> {
  return true
}
