/** A folder travels as one archive: a file at a time, a thousand small ones would take minutes. */
import { randomBytes } from 'node:crypto'
import { mkdtemp, rm, stat } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join, posix } from 'node:path'
import { quoteForShell } from '#shared/quote-for-shell.ts'
import { makeFolder } from './make-folder.ts'
import { type PackedFolder, packFolder, rightsOf } from './pack-folder.ts'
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
    const { count, closed } = await packFolder(localPath, local, { signal, onPacked: tellPacked })
    const { size } = await stat(local)
    const tellSent = upload.begin('upload', size)
    await makeFolder(await server.disk(), there)
    await putFile(server, archive, readLocal(local, signal), {
      isNew: true,
      mode: 0o600,
      disk: await disk(),
      onWritten: tellSent,
    })
    upload.begin('remote_unzip')
    await runScript(server, unpack(archive, draft, count), { signal })
    const rights = [...closed.toReversed(), { name: '', mode: await rightsOf(localPath) }]
    // Without the signal: it takes a moment, and half of it would be neither the old folder nor the new one.
    await runScript(server, putInPlace(draft, target, isNew, rights))
    upload.begin('cleanup')
    await clean()
  } catch (error) {
    await server.cleanUp(error, clean)
    throw error
  } finally {
    await rm(own, { recursive: true, force: true })
  }
}

/**
 * Its names are taken as they are, letter by letter, where the program can do that: it would else write those that the
 * server's language does not have in another way. Of what it leaves out it only warns.
 */
const unpack = (archive: string, draft: string, count: number) => `
  mkdir ${quoteForShell(draft)} || exit
  case $(unzip -v 2>&1) in *UNICODE_SUPPORT*) names='-UU -^';; esac
  ${count ? `unzip -qo $names ${quoteForShell(archive)} -d ${quoteForShell(draft)} || [ $? = 1 ] || exit` : ''}
  [ $(find ${quoteForShell(draft)} -print0 | tr -dc '\\000' | wc -c) = ${count + 1} ] && exit
  echo 'Not all that is in the folder could be unpacked on the server.' >&2
  exit 1`

/**
 * All at once, or into the folder that is there: file by file, each of them whole, while whatever it has beyond this one
 * stays, and the rights of its folders.
 */
function putInPlace(draft: string, target: string, isNew: boolean, rights: PackedFolder['closed']): string {
  const [from, to] = [draft, target].map(quoteForShell)
  const folders = rights.map(({ name, mode }, index) => ({
    path: quoteForShell(posix.join(target, name)),
    mode: mode.toString(8),
    isOld: `old${index}`,
  }))
  // From the inside out: behind a closed folder nothing can be changed any more. Some disks know no rights at all.
  return `
    trap '' HUP
    merge() {
      find "$1" -maxdepth 1 ! -type d -exec sh -c 'exec mv -f -- "$@" "$0"' "$2/" {} + || exit
      for folder in "$1"/*/ "$1"/.[!.]*/ "$1"/..?*/; do
        [ -d "$folder" ] || continue
        folder=\${folder%/}
        if [ -d "$2/\${folder##*/}" ]; then merge "$folder" "$2/\${folder##*/}"
        else mv -- "$folder" "$2/" || exit
        fi
      done
    }
    ${folders.map(({ path, isOld }) => `[ -e ${path} ] && ${isOld}=1`).join('\n')}
    if ! [ -e ${to} ]; then mv ${from} ${to} || exit
    ${isNew ? `else echo ${quoteForShell(`${target} exists already.`)} >&2; exit 1` : `else merge ${from} ${to}`}
    fi
    ${folders.map(({ path, mode, isOld }) => `[ "$${isOld}" ] || chmod ${mode} ${path} 2>/dev/null`).join('\n')}
    :`
}
