/** What the user does with single files and folders of a server besides reading and writing them. */
import { randomBytes } from 'node:crypto'
import { chmod, mkdir, rename, rm, stat, writeFile } from 'node:fs/promises'
import { dirname, join, posix } from 'node:path'
import { quoteForShell } from '#shared/quote-for-shell.ts'
import type { OnServer } from '#shared/services/ssh.ts'
import { realPath } from '../real-path.ts'
import { unlessMissing } from '../unless-missing.ts'
import { unlessUnsupported } from '../unless-unsupported.ts'
import type { Lines } from './lines.ts'
import { readFile } from './read-file.ts'
import { runScript } from './run-script.ts'
import { expectSharedFolders } from './shared-folders.ts'

/** The file arrives beside its place and then moves into it: a lost line leaves the old file, or none. */
export async function downloadFile(
  lines: Lines,
  { connectionId, remotePath, localPath }: OnServer & { remotePath: string; localPath: string },
  signal: AbortSignal,
): Promise<void> {
  const target = await realPath(localPath)
  const draft = join(dirname(target), `.zenthari-${randomBytes(6).toString('hex')}`)
  const transfer = lines.transfer(connectionId, signal)
  try {
    const disk = await transfer.disk()
    const file = await disk.find(remotePath)
    // What only its owner may read on the server stays private here.
    const { mode } = await disk.stat(file)
    await mkdir(dirname(target), { recursive: true })
    const content = readFile(disk, file, { isWhole: true })
    await writeFile(draft, content, { flag: 'wx', mode: mode & 0o777, signal })
    const old = await stat(target).catch(unlessMissing)
    if (old) await chmod(draft, old.mode).catch(unlessUnsupported)
    await rename(draft, target)
  } catch (error) {
    await rm(draft, { force: true })
    throw error
  } finally {
    transfer.end()
  }
}

const NO_ZIP = 'Remote zip not found. Please install zip (e.g. sudo apt-get install zip / yum install zip).'

/** Finds what this user may not read: `zip` says nothing of the folders that it leaves out, and does not name the files. */
const LIST_CLOSED = (folder: string) =>
  `find ${quoteForShell(folder)} -exec sh -c 'for path; do [ -r "$path" ] || [ -L "$path" ] || echo "$path"; done' sh {} + 2>/dev/null | head -n 5`

export async function zipDir(
  lines: Lines,
  { connectionId, path }: OnServer & { path: string },
  signal: AbortSignal,
): Promise<{ outputPath: string }> {
  const server = lines.server(connectionId)
  await expectSharedFolders(server, signal)
  const disk = await server.disk()
  const folder = await disk.realpath(await disk.find(path))
  const name = posix.basename(folder)
  const outputPath = posix.join(
    posix.dirname(folder),
    `${name}-${nowStamp()}-${randomBytes(2).toString('hex')}.zip`,
  )
  try {
    await runScript(
      server,
      `command -v zip >/dev/null || { echo ${quoteForShell(NO_ZIP)} >&2; exit 1; }
      cd ${quoteForShell(posix.dirname(folder))} || exit
      closed=$(${LIST_CLOSED(`./${name}`)})
      [ -z "$closed" ] || { printf 'You do not have permission to read:\\n%s\\n' "$closed" >&2; exit 1; }
      zip -qry ${quoteForShell(outputPath)} ${quoteForShell(`./${name}`)} >&2`,
      { signal },
    )
  } catch (error) {
    await disk.unlink(outputPath).catch(unlessMissing)
    throw error
  }
  return { outputPath }
}

/** Local time, such as "20260131-081530". */
function nowStamp(): string {
  const now = new Date()
  const local = new Date(now.getTime() - now.getTimezoneOffset() * 60_000)
  return local.toISOString().slice(0, 19).replace(/[-:]/g, '').replace('T', '-')
}

export async function installPublicKey(
  lines: Lines,
  { connectionId, publicKey }: OnServer & { publicKey: string },
): Promise<void> {
  const key = publicKey.trim()
  if (!key) throw new Error('Public key is empty')
  if (!/^[a-z][\w@.-]+ [\w+/=]+( .*)?$/.test(key)) throw new Error('This is no public key.')
  // If the last line of `authorized_keys` has no end yet, the new key would join it, and both keys would stop working.
  await runScript(
    lines.server(connectionId),
    `umask 077
    mkdir -p ~/.ssh && chmod 700 ~/.ssh && cd ~/.ssh && touch authorized_keys && chmod 600 authorized_keys || exit
    grep -qxF -e ${quoteForShell(key)} authorized_keys && exit
    if [ "$(tail -c 1 authorized_keys)" ]; then echo >>authorized_keys; fi
    printf '%s\\n' ${quoteForShell(key)} >>authorized_keys`,
  )
}
