/** A folder travels as one archive: a file at a time, a thousand small ones would take minutes. */
import { randomBytes } from 'node:crypto'
import { mkdtemp, rm, stat } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join, posix } from 'node:path'
import { quoteForShell } from '#shared/quote-for-shell.ts'
import { makeFolder } from './make-folder.ts'
import { packFolder } from './pack-folder.ts'
import { putFile } from './put-file.ts'
import { readLocal } from './read-local.ts'
import { runScript } from './run-script.ts'
import type { Upload } from './upload.ts'

const NO_UNZIP =
  'Remote unzip not found. Please install unzip (e.g. sudo apt-get install unzip / yum install unzip).'

export async function sendFolder(upload: Upload): Promise<void> {
  const { server, disk, localPath, target, isNew, signal } = upload
  await runScript(server, `command -v unzip >/dev/null || { echo ${quoteForShell(NO_UNZIP)} >&2; exit 1; }`, {
    signal,
  })
  const own = await mkdtemp(join(tmpdir(), 'quorvane-uploads-'))
  const there = posix.join(posix.dirname(target), '.quorvane-tmp')
  const archive = posix.join(there, `${randomBytes(6).toString('hex')}.zip`)
  const draft = `${archive}-unpacked`
  const clean = () =>
    runScript(
      server,
      `rm -rf ${quoteForShell(archive)} ${quoteForShell(draft)}; rmdir ${quoteForShell(there)} 2>/dev/null; :`,
    )
  try {
    const local = join(own, 'folder.zip')
    const tellPacked = upload.begin('compress')
    await packFolder(localPath, local, { signal, onPacked: tellPacked })
    const { size } = await stat(local)
    const tellSent = upload.begin('upload', size)
    await makeFolder(await server.disk(), there)
    await putFile(server, archive, () => readLocal(local, signal), {
      isNew: true,
      mode: 0o600,
      disk: await disk(),
      onWritten: tellSent,
    })
    upload.begin('remote_unzip')
    await runScript(server, isNew ? unpackAnew(archive, draft, target) : unpackOver(archive, target), {
      signal,
    })
    upload.begin('cleanup')
    await clean()
  } catch (error) {
    await server.cleanUp(error, clean)
    throw error
  } finally {
    await rm(own, { recursive: true, force: true })
  }
}

/** Nothing of it is there before all of it is. A warning of the program, such as that nothing was packed, is no failure. */
const unpackAnew = (archive: string, draft: string, target: string) => `
  trap '' HUP
  mkdir ${quoteForShell(draft)} && unzip -qo ${quoteForShell(archive)} -d ${quoteForShell(draft)}
  [ $? -le 1 ] || exit 1
  [ -e ${quoteForShell(target)} ] && { echo ${quoteForShell(`${target} exists already.`)} >&2; exit 1; }
  mv ${quoteForShell(draft)} ${quoteForShell(target)}`

/** What the folder there has beyond this one stays. */
const unpackOver = (archive: string, target: string) => `
  trap '' HUP
  unzip -qo ${quoteForShell(archive)} -d ${quoteForShell(target)}
  [ $? -le 1 ]`
