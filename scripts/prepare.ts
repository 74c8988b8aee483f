/** Builds the page and looks after what the system must provide: a browser, and for the tests a display. */
import { spawnSync } from 'node:child_process'
import { accessSync, constants, existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { findBrowser } from '../src/main/desktop/find-browser.ts'

const root = fileURLToPath(new URL('..', import.meta.url))
const purpose = process.argv[2]

const needed = [
  { package: 'chromium', isThere: () => findBrowser() !== undefined },
  ...(purpose === 'test'
    ? [
        { package: 'xvfb', isThere: () => isOnPath('Xvfb') },
        { package: 'jwm', isThere: () => isOnPath('jwm') },
        { package: 'xdotool', isThere: () => isOnPath('xdotool') },
        { package: 'dbus', isThere: () => isOnPath('dbus-run-session') },
        { package: 'gnome-keyring', isThere: () => isOnPath('gnome-keyring-daemon') },
      ]
    : []),
]

if (purpose !== 'check') installMissing()
if (purpose === 'start' || purpose === 'test') run('node_modules/.bin/vite', ['build', '--logLevel', 'warn'])

function installMissing() {
  const missing = needed.filter((item) => !item.isThere()).map((item) => item.package)
  if (!missing.length) return
  if (process.platform !== 'linux') {
    if (missing.includes('chromium'))
      console.warn('Install Chrome, Edge or Chromium, then run the command again.')
    return
  }
  const command = `apt-get install -y --no-install-recommends ${missing.join(' ')}`
  if (existsSync('/usr/bin/apt-get') && process.getuid?.() === 0) {
    console.log(`Installing ${missing.join(', ')}…`)
    run('apt-get', ['update', '-qq'])
    run('apt-get', command.split(' ').slice(1))
  } else {
    console.warn(`Zenthari needs ${missing.join(', ')}. On Debian or Ubuntu, type:\n  sudo ${command}`)
  }
}

function isOnPath(name: string): boolean {
  return (process.env.PATH ?? '').split(delimiter).some((folder) => {
    try {
      accessSync(join(folder, name), constants.X_OK)
      return true
    } catch {
      return false
    }
  })
}

function run(command: string, args: string[]) {
  const { status } = spawnSync(command, args, {
    cwd: root,
    stdio: 'inherit',
    shell: process.platform === 'win32',
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  })
  if (status !== 0) process.exit(status ?? 1)
}
