/** Gives the host odd files, command output and terminals of an SSH server. */
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { SSH_WAYS } from '../../peers/ssh-server/lying-ssh-server.ts'
import { type Acts, LIAR, type Means } from './site.ts'

const WATCHED_MS = 1000

export const actsOnServers = ({ app, folder, ask, pick }: Means): Acts => {
  const there = { connectionId: LIAR }
  const folderThere = () => `/${pick(SSH_WAYS)}/folder`
  const file = (name = 'file.txt') => ({ ...there, path: `${folderThere()}/${name}` })
  let count = 0

  return {
    'read a text of a server': () => ask('SshService.readText', file()),
    'read some lines of a server': () => ask('SshService.readText', { ...file(), offset: 3, limit: 7 }),
    'read bytes of a server': () => ask('SshService.readFileBinary', file()),
    'read a document of a server': () => ask('SshService.readDocument', file(pick(['file.docx', 'file.md']))),
    'list a folder of a server': () =>
      ask('SshService.listDir', { ...there, path: folderThere(), ...pick([{}, { from: 0, most: 500 }]) }),
    'search on a server': () => ask('SshService.grepFiles', { ...there, path: folderThere(), pattern: 'y' }),
    'look for files on a server': () =>
      ask('SshService.globFiles', { ...there, path: folderThere(), pattern: '**/*' }),
    'run a command on a server': () =>
      ask('SshService.execCommand', {
        ...there,
        command: 'ls',
        cwd: folderThere(),
        execId: `far-${++count}`,
      }),
    'write to a server': () => ask('SshService.writeFile', { ...file(), content: 'x' }),
    'fetch a file of a server': () => {
      const { path } = file()
      return ask('SshService.downloadFile', {
        ...there,
        remotePath: path,
        localPath: join(app.home, 'fetched'),
      })
    },
    async 'send a file to a server'() {
      const taskId = `upload-${++count}`
      const localPath = pick([...folder.files, folder.crowded])
      await ask('SshService.startUpload', { ...there, taskId, localPath, remoteDir: folderThere() })
      await sleep(WATCHED_MS)
      await ask('SshService.cancelUpload', { taskId })
    },
    async 'show a file of a server'() {
      const opened = await ask('PreviewService.open', file('page.html'))
      if (opened.error === undefined) await ask('PreviewService.close', opened)
    },
    async 'sign in with a key that is none'() {
      const id = `key-${++count}`
      const server = {
        name: id,
        host: '127.0.0.1',
        port: 1,
        username: 'ann',
        authType: 'privateKey' as const,
      }
      await ask('SshService.createConnection', { id, ...server, privateKeyPath: pick(folder.files) })
      return ask('SshService.testConnection', { id }).finally(() =>
        app.invoke('SshService.deleteConnection', { id }),
      )
    },
    async 'watch a terminal'() {
      const sessionId = `terminal-${++count}`
      const stop = app.on('SshService.terminalOutput', ({ end, ...output }) => {
        if (output.sessionId === sessionId) app.send('SshService.confirmOutput', { sessionId, end })
      })
      try {
        await ask('SshService.connect', { ...there, sessionId })
        await ask('SshService.watchTerminal', { sessionId })
        await sleep(WATCHED_MS)
      } finally {
        await ask('SshService.disconnect', { sessionId })
        stop()
      }
    },
  }
}
