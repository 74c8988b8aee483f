/**
 * cmd.exe works in no folder of the network, such as `\\server\share\project` or `\\wsl.localhost\Ubuntu\home\ann`: it would go to
 * the one of Windows instead, and run the command there. So each share in which commands run has a drive letter until the
 * application quits.
 */
import { exec } from 'node:child_process'
import { stat } from 'node:fs/promises'
import { win32 } from 'node:path'
import { promisify } from 'node:util'

const drives = new Map<string, Promise<string>>()

/** The same folder, as cmd.exe takes it. */
export async function toDriveFolder(folder: string): Promise<string> {
  if (process.platform !== 'win32') return folder
  const path = win32.resolve(folder)
  const { root } = win32.parse(path)
  if (!root.startsWith('\\\\')) return folder
  // A missing folder is reported when the command is started there.
  if (!(await stat(folder).catch(() => undefined))) return folder
  const share = root.replace(/\\$/, '')
  const drive = drives.get(share) ?? connect(share)
  drives.set(share, drive)
  drive.catch(() => drives.delete(share))
  return win32.join(await drive, path.slice(root.length))
}

/** `pushd` takes a free letter, which stays until it is given back. With `net use` it would be there again at the next sign-in. */
async function connect(share: string): Promise<string> {
  const answer = await run('pushd "%ZENTHARI_SHARE%" && cd', { ZENTHARI_SHARE: share })
  const [drive] = answer.match(/^[A-Z]:\\/m) ?? []
  if (!drive) throw new Error(`${share} has got no drive letter, without which no command can run there`)
  return drive
}

/**
 * Gives the drive letters back. Windows asks about those in which a program still has a file open. Nobody answers, so they
 * stay.
 */
export async function disconnectDrives(): Promise<void> {
  const disconnect = async (drive: Promise<string>) =>
    run(`%SystemRoot%\\System32\\net.exe use ${(await drive).slice(0, 2)} /delete`)
  await Promise.allSettled([...drives.values()].map(disconnect))
}

async function run(line: string, variables: NodeJS.ProcessEnv = {}): Promise<string> {
  const running = promisify(exec)(line, { env: { ...process.env, ...variables }, windowsHide: true })
  running.child.stdin?.end()
  return (await running).stdout
}
