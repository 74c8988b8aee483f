/** Builds the page and looks after what the system must provide: a browser, and for the tests a display. */
import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { findBrowser, isProgram } from '../resources/skills-shared/find-browser.mjs'

const purpose = process.argv[2]

/** What the tests start besides the application: the package of Debian, and a program that comes with it. */
const TEST_PROGRAMS = [
  ['xvfb', 'Xvfb'],
  ['jwm', 'jwm'],
  ['xdotool', 'xdotool'],
  ['dbus', 'dbus-run-session'],
  ['gnome-keyring', 'gnome-keyring-daemon'],
  ['openssh-server', 'sshd'],
  ['openssh-client', 'ssh-keygen'],
  ['git', 'git'],
  ['procps', 'pgrep'],
  ['iproute2', 'ss'],
  ['less', 'less'],
  ['zip', 'zip'],
  ['unzip', 'unzip'],
] as const

if (purpose !== 'check') await installMissing()
if (purpose === 'start' || purpose === 'test' || purpose === 'build-win') {
  console.log('Building the window…')
  const { build } = await import('vite')
  await build({ logLevel: 'warn' })
}

async function installMissing() {
  // If `CHROMIUM_PATH` is set, no browser is installed, even if the path is wrong: the start tells the user so.
  const missing: string[] =
    purpose === 'build-win' || process.env.CHROMIUM_PATH || findBrowser() ? [] : ['chromium']
  if (purpose === 'build-win' && !isOnPath('makensis')) missing.push('nsis')
  if (purpose === 'test') {
    for (const [name, program] of TEST_PROGRAMS) if (!isOnPath(program)) missing.push(name)
  }
  if (!missing.length) return
  if (process.platform !== 'linux') {
    if (missing.includes('chromium'))
      console.warn('Install Chrome, Edge or Chromium, then run the command again.')
    return
  }
  const maySucceed = existsSync('/usr/bin/apt-get') && process.getuid?.() === 0
  if (maySucceed) console.log(`Installing ${missing.join(', ')}…`)
  const isUpdated = maySucceed && (await runAptGet('update', '-qq'))
  const install = ['install', '-y', '--no-install-recommends', ...missing.map(nameHere)]
  if (isUpdated && (await runAptGet(...install))) return
  // A system that has just been set up knows no package before the first command, and may have no sudo.
  const asRoot = isOnPath('sudo') ? 'sudo sh' : 'su'
  console.warn(
    `Zenthari needs ${missing.join(', ')}. On Debian or Ubuntu, type:\n  ${asRoot} -c 'apt-get update && apt-get ${install.join(' ')}'`,
  )
  // The application can say by itself that it finds no browser, and needs none without a display.
  if (purpose === 'test' || purpose === 'build-win') process.exit(1)
}

/** Ubuntu has Chromium under another name than Debian. */
function nameHere(name: string): string {
  const isOffered = (name: string) => Boolean(spawnSync('apt-cache', ['show', name]).stdout?.length)
  return name === 'chromium' && !isOffered(name) && isOffered('chromium-browser') ? 'chromium-browser' : name
}

/** Waits for another installation, such as the updates that a system makes by itself, which has to end first. */
async function runAptGet(...args: string[]): Promise<boolean> {
  // `LC_ALL=C` gives messages in English, by which the one about the lock is known.
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive', LC_ALL: 'C' }
  for (let isWaiting = false; ; isWaiting = true) {
    const { status, stderr } = spawnSync('apt-get', args, { stdio: ['inherit', 'inherit', 'pipe'], env })
    if (status === 0) return true
    if (!String(stderr).includes('Could not get lock')) {
      process.stderr.write(stderr)
      return false
    }
    if (!isWaiting) console.log('Another installation is under way. Waiting for it…')
    await setTimeout(2000)
  }
}

function isOnPath(name: string): boolean {
  return (process.env.PATH ?? '').split(delimiter).some((folder) => isProgram(join(folder, name)))
}
