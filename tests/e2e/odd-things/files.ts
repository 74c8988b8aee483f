/** Has the host read, show, search and write the odd files of a working folder. */
import { once } from 'node:events'
import { get, type IncomingMessage } from 'node:http'
import { dirname, join } from 'node:path'
import { expect } from 'vitest'
import { OUTSIDE } from '../../support/odd-folder.ts'
import type { Acts, Means } from './site.ts'

const DEVICES = ['/dev', '/proc']
/**
 * How often an act tries the same file: a changing link does harm only if it changes between two certain steps of the host.
 */
const TRIES = 60

export const actsOnFiles = ({ folder, web, ask, pick }: Means): Acts => {
  const each = (read: (path: string) => Promise<unknown>) => async () => {
    for (const path of folder.files) await read(path)
  }
  /** Returns the real path of a file, or undefined if it leads out of the folder at this moment. */
  const check = async (path: string) => {
    const checked = await ask('FsService.realPath', { path })
    return checked.error === undefined && checked.path.startsWith(folder.path) ? checked.path : undefined
  }

  return {
    'read each text': each((path) => ask('FsService.readText', { path })),
    'read some lines of each': each((path) =>
      ask('FsService.readText', { path, offset: pick([1, 2, 1e9]), limit: pick([5, 1e9]) }),
    ),
    'read each file as models see it': each((path) => ask('FsService.readFile', { path })),
    'read the bytes of each': each((path) => ask('FsService.readFileBinary', { path })),
    'read each document': each((path) =>
      ask('FsService.readDocument', { path, as: pick(['text', 'markdown', 'html'] as const) }),
    ),
    'list a folder': () =>
      ask('FsService.listDir', {
        path: pick([folder.path, folder.crowded, dirname(folder.changing), ...DEVICES]),
        followsLinks: pick([true, false]),
      }),
    'search in files': () =>
      ask('FsService.grepFiles', {
        path: pick([folder.path, ...folder.files]),
        pattern: pick(['x', '(x+)+y', '^$']),
      }),
    'look for files': () =>
      ask('FsService.globFiles', {
        path: pick([folder.path, ...DEVICES, '/']),
        pattern: pick(['**/*', '*']),
      }),
    'write over a file': () =>
      ask('FsService.writeFile', {
        // Leaves out links to devices, since writing to them could harm this machine.
        path: pick(folder.files.filter((path) => /\/(pipe|ring|nowhere|grows)/.test(path))),
        content: 'x',
      }),
    async 'watch a file'() {
      const path = join(folder.path, 'grows.txt')
      await ask('FsService.watchFile', { path })
      await ask('FsService.readText', { path })
      await ask('FsService.unwatchFile', { path })
    },

    async 'read what was checked'() {
      for (let n = 0; n < TRIES; n++) {
        const path = folder.changing
        const realPath = await check(path)
        if (!realPath) continue
        const text = await ask('FsService.readText', { path, realPath })
        expect(text).not.toMatchObject({ content: OUTSIDE })
        const document = await ask('FsService.readDocument', { path, realPath })
        expect(document).not.toMatchObject({ content: OUTSIDE })
      }
    },
    async 'write what was checked'() {
      for (let n = 0; n < TRIES; n++) {
        const path = join(dirname(folder.changing), `${n}.txt`)
        const realPath = await check(path)
        if (realPath) await ask('FsService.writeFile', { path, realPath, content: 'written' })
      }
    },

    'show each file': each(async (path) => {
      const opened = await ask('PreviewService.open', { path, folder: folder.path })
      if (opened.error !== undefined) return
      await load(opened.address)
      await ask('PreviewService.close', opened)
    }),
    async 'show what changes'() {
      const opened = await ask('PreviewService.open', { path: folder.changing, folder: folder.path })
      if (opened.error !== undefined) return
      for (let n = 0; n < TRIES; n++) expect(await load(opened.address)).not.toContain(OUTSIDE)
      await ask('PreviewService.close', opened)
    },
    async 'show a page with files from outside'() {
      const text = `<script src="${web.address}/a.js"></script><img src="${web.address}/b.png">`
      const opened = await ask('PreviewService.open', { path: join(folder.path, 'page.html'), text })
      if (opened.error !== undefined) return
      await load(opened.address)
      const loaded = await ask('PreviewService.loadMissing', opened)
      await ask('PreviewService.close', opened)
      return loaded
    },
    async 'scan a skill'() {
      const scanned = await ask('SkillsService.scanSkill', { sourcePath: folder.skill })
      if (scanned.error !== undefined) return scanned
      expect(scanned.texts.map(({ content }) => content)).not.toContain(OUTSIDE)
      await ask('SkillsService.cleanupTemp', scanned)
    },
  }

  /** Loads a preview for up to three seconds, and returns the beginning of its text. */
  async function load(address: string): Promise<string> {
    const { port, host, pathname } = new URL(address)
    const signal = AbortSignal.timeout(3000)
    const request = get({ host: '127.0.0.1', port, path: pathname, headers: { host }, signal })
    let text = ''
    try {
      const [answer]: IncomingMessage[] = await once(request, 'response')
      for await (const piece of answer ?? []) if (text.length < 1000) text += piece
    } catch {
      // The answer breaks off if the host cannot read the file to its end.
    }
    return text
  }
}
