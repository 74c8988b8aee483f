/** A private session bus with a real gnome-keyring on it. */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { endProcess } from './end-process.ts'

export interface Keyring {
  /** For `startApplication`. */
  env: Record<string, string>
  /** From now on the keyring asks the user for the password. */
  lock(): Promise<void>
  unlock(): Promise<void>
  close(): Promise<void>
}

/** `user` says what happens when the keyring asks for the password. */
export async function startKeyring(user: 'refuses' | 'is away' = 'refuses'): Promise<Keyring> {
  // Windows has a keyring for each user already, and never locks it.
  if (process.platform === 'win32') {
    const done = async () => undefined
    return { env: {}, lock: done, unlock: done, close: done }
  }
  const home = await mkdtemp(join(tmpdir(), 'zenthari-keyring-'))
  const config = join(home, 'bus.conf')
  await writeFile(config, busConfig(home))
  await writeFile(
    join(home, 'org.gnome.keyring.SystemPrompter.service'),
    `[D-BUS Service]
Name=org.gnome.keyring.SystemPrompter
Exec=${user === 'refuses' ? '/bin/false' : '/bin/sleep 20'}`,
  )
  const bus = spawn('dbus-daemon', ['--config-file', config, '--nofork', '--print-address'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  const [address] = await once(bus.stdout, 'data')
  const env = { DBUS_SESSION_BUS_ADDRESS: String(address).trim() }

  const startDaemon = async (password?: string) => {
    const options = ['--foreground', '--components=secrets', ...(password ? ['--unlock'] : [])]
    const started = spawn('gnome-keyring-daemon', options, {
      env: { PATH: process.env.PATH, HOME: home, XDG_RUNTIME_DIR: home, ...env },
      stdio: ['pipe', 'ignore', 'ignore'],
    })
    started.stdin.end(password)
    await waitForKeyring(env, password === undefined)
    return started
  }
  let daemon = await startDaemon('password')
  const restartDaemon = async (password?: string) => {
    await endProcess(daemon, 'SIGKILL')
    daemon = await startDaemon(password)
  }

  return {
    env,
    lock: () => restartDaemon(),
    unlock: () => restartDaemon('password'),
    async close() {
      await endProcess(daemon, 'SIGKILL')
      await endProcess(bus, 'SIGKILL')
      await rm(home, { recursive: true, force: true })
    },
  }
}

/** Waits for the keyring itself: its service starts a moment earlier, and says until then that there is none. */
async function waitForKeyring(env: Keyring['env'], isLocked: boolean) {
  const keyring = ['--dest=org.freedesktop.secrets', '/org/freedesktop/secrets/aliases/default']
  const locked = ['string:org.freedesktop.Secret.Collection', 'string:Locked']
  const question = ['--print-reply', ...keyring, 'org.freedesktop.DBus.Properties.Get', ...locked]
  let answer = ''
  while (!answer.includes(`boolean ${isLocked}`)) {
    const asked = spawn('dbus-send', question, {
      env: { ...process.env, ...env },
      stdio: ['ignore', 'pipe', 'ignore'],
    })
    answer = await text(asked.stdout)
  }
}

const busConfig = (directory: string) => `<busconfig>
  <type>session</type>
  <listen>unix:path=${directory}/bus</listen>
  <auth>EXTERNAL</auth>
  <servicedir>${directory}</servicedir>
  <policy context="default">
    <allow send_destination="*" eavesdrop="true"/><allow eavesdrop="true"/><allow own="*"/>
  </policy>
</busconfig>`
