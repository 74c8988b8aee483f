import type { Host } from '../host.ts'

export function registerJobHandlers({ channel }: Host): void {
  channel.serve('CronScheduler', {})
}
