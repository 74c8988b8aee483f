export interface AppInfo {
  getHomeDir(): string
  ping(): void
}
