/*
 * Serves the user's home folder and a ping that logs to the console.
 */
import { homedir } from 'node:os'
import type { Host } from '../host.ts'

export function registerAppInfoHandlers({ channel }: Host): void {
  channel.serve('AppInfo', {
    getHomeDir: homedir,
    ping: () => console.log('pong'),
  })
}
