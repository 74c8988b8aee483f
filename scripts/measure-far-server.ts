/**
 * Measures changes of a text on a server whose answers take a fifth of a second, and the upload of a folder beside that of
 * one file.
 */
import { randomBytes } from 'node:crypto'
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { startLongWay } from '../tests/peers/ssh-server/long-way.ts'
import { startSshServer } from '../tests/peers/ssh-server/ssh-server.ts'
import { startApplication } from '../tests/support/application.ts'
import { openPage } from '../tests/support/page-modules.ts'

interface FarFigures {
  /** Saving a text that has changed by a line, in milliseconds. */
  save: number
  /** A change of that text by an agent, in milliseconds. */
  edit: number
  /** The time for uploading 800 MB of pictures, divided by the time for a single file of that size. */
  pictures: number
}

const ANSWER_MS = 200

export async function measureFarServer(): Promise<FarFigures> {
  const server = await startSshServer()
  const way = await startLongWay(server.port, ANSWER_MS)
  // The copied entry differs from the first one only in its id and port, so both lead to the same
  // server: one directly, the other through the way that holds answers back by `ANSWER_MS`.
  const near = JSON.parse(server.files['ssh.json'] ?? '')
  const [box] = near.ssh.connections
  near.ssh.connections.push({ ...box, id: 'far', port: way.port })
  const app = await startApplication({ files: { 'ssh.json': JSON.stringify(near) } })
  openPage(app.address)
  try {
    const place = { workingFolder: server.session.workingFolder, sshConnectionId: 'far' }
    // Written straight to the disk, since the server's working folder lies on this machine; only
    // the measured steps go through the connection.
    await writeFile(join(place.workingFolder, 'notes.md'), 'one\ntwo\nthree\n')
    const changes = await measureChanges(place)
    // The changes have been measured by now, so the uploads do not compete with them for time.
    return { ...changes, pictures: await measurePictures(app.home) }
  } finally {
    await Promise.all([app.close(), way.close(), server.close()])
  }
}

async function measureChanges(place: { workingFolder: string; sshConnectionId: string }) {
  // Loaded here and not at the top, so that `openPage` has run before any module of the page does.
  const { sessionFiles } = await import('#renderer/base/ipc/session-files.ts')
  const { describeChange } = await import('#renderer/base/ipc/text-change.ts')
  const { ipcClient: ipc } = await import('#renderer/base/ipc/ipc-client.ts')
  const { editHandler } = await import('#renderer/lib/tools/edit-tools.ts')
  const files = sessionFiles(place)
  const path = `${place.workingFolder}/notes.md`
  const read = async () => {
    const answer = await files('readText', { path })
    if (answer.error !== undefined) throw new Error(answer.error)
    return answer.content
  }
  // Infinity lets the first round win whatever it takes; after that the shortest of three rounds
  // stays, which leaves out chance delays.
  const times = { save: Number.POSITIVE_INFINITY, edit: Number.POSITIVE_INFINITY }
  for (let round = 0; round < 3; round++) {
    const before = await read()
    const began = performance.now()
    // The time includes describing the change, but not the read before it.
    const { error } = await files('writeFile', { path, ...(await describeChange(before, `${before}more\n`)) })
    if (error !== undefined) throw new Error(error)
    times.save = Math.min(times.save, performance.now() - began)

    const start = performance.now()
    const context = { ...place, sessionId: 'session', signal: new AbortController().signal, ipc }
    // Takes the line that the save has just added and puts the round's number in its place. After
    // round 0 the text ends in "three\n0\n", so "more\n" occurs exactly once in every round.
    const edit = { file_path: path, old_string: `more\n`, new_string: `${round}\n` }
    await editHandler.execute(edit, context)
    times.edit = Math.min(times.edit, performance.now() - start)
  }
  return times
}

async function measurePictures(home: string): Promise<number> {
  const { ipcClient: ipc } = await import('#renderer/base/ipc/ipc-client.ts')
  const folder = join(home, 'pictures')
  await mkdir(folder)
  // Random bytes hardly compress. A hundred files of 8 MB make the same 800 MB as the film, to
  // which the same bytes are appended a hundred times.
  const picture = randomBytes(8_000_000)
  for (let index = 0; index < 100; index++) await writeFile(join(folder, `${index}.jpg`), picture)
  const film = join(home, 'film')
  for (let index = 0; index < 100; index++) await writeFile(film, picture, { flag: 'a' })
  const upload = async (localPath: string) => {
    const began = performance.now()
    // The same path is uploaded in three rounds, so the start time keeps their ids apart.
    const taskId = `${localPath} ${began}`
    // Listens before the upload is asked for, so that not even an early event is missed.
    const done = new Promise<void>((resolve, reject) =>
      ipc.on('SshService.uploadEvent', (event) => {
        if (event.taskId !== taskId) return
        if (event.stage === 'done') resolve()
        if (event.stage === 'error') reject(new Error(event.message))
      }),
    )
    const request = { connectionId: 'box', taskId, localPath, remoteDir: '~', replaces: true }
    await ipc.invoke('SshService.startUpload', request)
    await done
    return performance.now() - began
  }
  const times = { folder: Number.POSITIVE_INFINITY, file: Number.POSITIVE_INFINITY }
  for (let round = 0; round < 3; round++) {
    times.file = Math.min(times.file, await upload(film))
    times.folder = Math.min(times.folder, await upload(folder))
  }
  // With 12 s for the folder and 8 s for the file this is 1.5; at 1, many files cost no more than
  // one.
  return times.folder / times.file
}
