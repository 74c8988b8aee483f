export function recordCrash(event: string, details?: unknown): void {
  console.log('[CrashLogger]', event, details)
}

export function recordUnhandledFailures(): void {
  process.on('uncaughtException', (error) => console.error('[Main] Uncaught exception:', error))
  process.on('unhandledRejection', (reason) => console.error('[Main] Unhandled rejection:', reason))
}
