/*
 * Tests reading, writing, searching and watching files, mostly through requests to a running
 * application and then by a look at the disk. One application serves the whole file, while each
 * test gets an empty folder of its own inside the application's home. `file` names a path in that
 * folder and `writeTree` fills it, both past the application. Most failures are answers with an
 * `error` field, not rejections, so the tests compare them like results. A few tests call a
 * function directly, where they need a setting or a process of their own.
 */
import { execFileSync, spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { readdirSync } from 'node:fs'
import {
  appendFile,
  link,
  mkdir,
  readFile,
  readlink,
  rename,
  stat,
  symlink,
  truncate,
  writeFile,
} from 'node:fs/promises'
import { join, normalize } from 'node:path'
import { fileURLToPath } from 'node:url'
import JSZip from 'jszip'
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { unpackFolder } from '#shared/packed-folder.ts'
import { type Application, connect, startApplication } from '#tests/support/application.ts'
import { SOON } from '#tests/support/soon.ts'
import { localFiles } from '../../channel/file-source.ts'
import { grepFiles } from './search.ts'

/** For tests of what Windows has not: pipes among the files, /proc, and links that anybody may make. */
const testOnLinux = test.runIf(process.platform === 'linux')

let app: Application
let folder: string
/**
 * Counts up for each test, so that no test meets the files of another.
 */
let folders = 0

beforeAll(async () => {
  app = await startApplication()
})
afterAll(() => app.close())
beforeEach(async () => {
  folder = join(app.home, `folder-${folders++}`)
  await mkdir(folder)
})

const file = (name: string) => join(folder, name)
const writeTree = async (files: Record<string, string | Buffer>) => {
  for (const [name, content] of Object.entries(files)) {
    // The `..` takes off the last part of the name: for `b/c.ts` this creates `b`. For a plain
    // name it is the folder itself, which exists already.
    await mkdir(join(folder, name, '..'), { recursive: true })
    await writeFile(file(name), content)
  }
}

describe('reading', () => {
  test.each([
    ['the whole text', {}, 'x\ny\r\nz\n'],
    ['two lines in the middle', { offset: 2, limit: 1 }, '2\ty\r'],
    ['from a line to the end, which the last line feed opens', { offset: 3 }, '3\tz\n4\t'],
    ['a limit of 0 is none', { offset: -5, limit: 0 }, '1\tx\n2\ty\r\n3\tz\n4\t'],
    ['behind the end', { offset: 9 }, ''],
  ])('%s', async (_name, window, text) => {
    // Split at line feeds alone, the text has four lines: `x`, `y` with its carriage return, `z`
    // and an empty one. Lines count from 1. A window adds numbers and tabs, while the whole text
    // comes without them.
    await writeTree({ 'a.txt': 'x\ny\r\nz\n' })
    expect(await app.invoke('FsService.readFile', { path: file('a.txt'), ...window })).toBe(text)
  })

  test('a file whose accents another machine has written is found, and changed where it lies', async () => {
    // NFD writes `ü` as a `u` and a combining mark, NFC as one character. The two look alike but
    // are different names to a file system that compares bytes.
    const [given, typed] = ['Büro/Müller.txt'.normalize('NFD'), 'Büro/Müller.txt'.normalize('NFC')]
    await writeTree({ [given]: 'old' })
    expect(await app.invoke('FsService.readText', { path: file(typed) })).toEqual({ content: 'old' })
    await app.invoke('FsService.writeFile', { path: file(typed), content: 'new' })
    // Read under the old spelling: the write has changed the existing file and not put a second
    // one beside it.
    expect(await readFile(file(given), 'utf8')).toBe('new')
    expect(await app.invoke('FsService.listDir', { path: file('Büro'.normalize('NFC')) })).toMatchObject({
      names: `f${'Müller.txt'.normalize('NFD')}`,
    })
    // Previews read files in this way.
    expect(await localFiles.realpath(file(typed))).toBe(file(given))
    // The size of 3 is that of `new`, so the lookup has reached the changed file.
    expect(await localFiles.stat(file(typed))).toMatchObject({ size: 3 })
  })

  test('a picture is known by its extension, and a failure by its form', async () => {
    // The extension is in capitals on purpose. `AQI=` below is base64 for the bytes 1 and 2.
    await writeTree({ 'A.JPEG': Buffer.from([1, 2]) })
    expect(await app.invoke('FsService.readFile', { path: file('A.JPEG') })).toEqual({
      type: 'image',
      mediaType: 'image/jpeg',
      data: 'AQI=',
    })
    // `readFile` answers text for a text file, so its failure is text as well: JSON that has to be
    // parsed.
    const answer = await app.invoke('FsService.readFile', { path: file('missing') })
    expect(JSON.parse(answer as string)).toEqual({ error: expect.stringContaining('ENOENT') })
  })

  test('a file that holds the words of a failure is none', async () => {
    // This content looks just like a failure of `readFile`. `readText` keeps the two apart by
    // putting them into different fields.
    await writeTree({ 'a.txt': '{"error":"x"}' })
    expect(await app.invoke('FsService.readText', { path: file('a.txt') })).toEqual({
      content: '{"error":"x"}',
    })
    expect(await app.invoke('FsService.readText', { path: file('missing') })).toEqual({
      error: expect.stringContaining('no such file'),
      code: 'ENOENT',
    })
  })

  test('of a file of 2 GB some lines are read in a moment, and the whole is refused', async () => {
    await writeTree({ 'big.log': 'a\nb\nc\n' })
    await truncate(file('big.log'), 2e9)
    const path = file('big.log')
    expect(await app.invoke('FsService.readText', { path, offset: 2, limit: 2 })).toEqual({
      content: '2\tb\n3\tc',
    })
    // Neither request has a limit, so both would have to read on to the end of the file.
    for (const request of [{ path }, { path, offset: 2 }]) {
      expect(await app.invoke('FsService.readText', request)).toMatchObject({ code: 'EFBIG' })
    }
    // Line numbers make a text of empty lines ten times as long, and so too large.
    await writeTree({ 'lines.log': Buffer.alloc(7_000_000, '\n') })
    // Numbers of up to seven digits and a tab for each line turn these 7 MB into about 62 MB.
    expect(await app.invoke('FsService.readText', { path: file('lines.log'), offset: 1 })).toMatchObject({
      code: 'EFBIG',
    })
  })

  testOnLinux.each(['readText', 'readFileBinary', 'readDocument'] as const)(
    '%s goes no further than its limit in a file without a size',
    async (read) => {
      const path = file('a.txt')
      // The system reports a size of 0 for this file and yet delivers far more than that. A check
      // of the size before reading would let it through, so the limit has to hold while bytes
      // arrive.
      await symlink('/proc/self/pagemap', path)
      expect(await app.invoke(`FsService.${read}`, { path })).toMatchObject({ code: 'EFBIG' })
      // Reading by lines without a limit must stop as well.
      expect(await app.invoke('FsService.readText', { path, offset: 2 })).toMatchObject({ code: 'EFBIG' })
    },
  )

  testOnLinux('a line far inside of a large file takes no more memory than itself', async () => {
    const path = file('big.log')
    await writeTree({ 'big.log': 'a\n' })
    await truncate(path, 5e8)
    await appendFile(path, '\nlast\n')
    expect(await app.invoke('FsService.readText', { path, offset: 3, limit: 1 })).toEqual({
      content: '3\tlast',
    })
    // `VmHWM` is the most memory that the host has ever had.
    const status = await readFile(`/proc/${app.process.pid}/status`, 'utf8')
    // The value is in kB. Keeping the second line in memory would take about 500 MB, which is
    // above this bound of 400 MB.
    expect(Number(status.match(/VmHWM:\s+(\d+)/)?.[1])).toBeLessThan(400_000)
  })

  testOnLinux('a pipe, which may never end, is refused', async () => {
    const path = file('pipe')
    // Opening a pipe waits until somebody opens its other end. Nobody does so here, and a request
    // that tried would hang.
    execFileSync('mkfifo', [path])
    const error = `Error: ${path} is not a file.`
    // The same words come in two forms: as JSON text from `readFile`, as an object from the
    // others.
    expect(await app.invoke('FsService.readFile', { path })).toBe(JSON.stringify({ error }))
    expect(await app.invoke('FsService.readFileBinary', { path })).toEqual({ error })
    // Writing is refused too, since it would wait for a reader.
    expect(await app.invoke('FsService.writeFile', { path, content: '' })).toEqual({ error })
  })

  test('a Word document gives its plain text', async () => {
    const path = fileURLToPath(new URL('./letter.docx', import.meta.url))
    // Each paragraph ends with an empty line, and `name` is the file's name without its folder.
    expect(await app.invoke('FsService.readDocument', { path })).toEqual({
      content: 'Dear 小明,\n\nsee you soon.\n\n',
      name: 'letter.docx',
    })
  })

  test('a small Word document that unpacks to a huge one is refused', async () => {
    const archive = await JSZip.loadAsync(await readFile(new URL('./letter.docx', import.meta.url)))
    // The same few characters repeated for 101 MB shrink to less than 1 MB, so the size of the
    // file tells nothing about its content.
    archive.file('word/document.xml', Buffer.alloc(101 * 1024 * 1024, '<w:p/>'))
    const bomb = await archive.generateAsync({ type: 'nodebuffer', compression: 'DEFLATE' })
    // Makes sure that the archive itself is small, so that the refusal below must come from what
    // it unpacks to.
    expect(bomb.length).toBeLessThan(1024 * 1024)
    await writeTree({ 'bomb.docx': bomb })
    expect(await app.invoke('FsService.readDocument', { path: file('bomb.docx') })).toEqual({
      error: expect.stringContaining('too large'),
    })
  })
})

describe('writing', () => {
  const gbk = (...lines: [number[], string][]) =>
    Buffer.concat(lines.flatMap(([title, rest]) => [Buffer.from(title), Buffer.from(rest)]))
  const title = [0xb1, 0xea, 0xcc, 0xe2]
  const note = [0xb1, 0xb8, 0xd7, 0xa2]

  test.each([
    [
      'line ends and a byte-order mark',
      Buffer.from('\ufeffa=1\r\nb=2\n'),
      'b=2',
      'b=3',
      '\ufeffa=1\r\nb=3\n',
    ],
    [
      'another encoding',
      gbk([title, '=1\n'], [note, '=2\n']),
      '=1',
      '=7',
      gbk([title, '=7\n'], [note, '=2\n']),
    ],
    [
      'another encoding, with a line fewer',
      gbk([title, '=1\n'], [note, '=2\n']),
      '\ufffd\ufffd\ufffd\ufffd=1\n',
      '',
      gbk([note, '=2\n']),
    ],
  ])('changing one place keeps %s', async (_name, before, from, to, after) => {
    await writeTree({ 'a.txt': before })
    const text = (await app.invoke('FsService.readFile', { path: file('a.txt') })) as string
    await app.invoke('FsService.writeFile', { path: file('a.txt'), content: text.replace(from, to) })
    expect(await readFile(file('a.txt'))).toEqual(Buffer.from(after))
  })

  test('a file in another encoding stays as it was when nobody can tell which line is to go', async () => {
    const before = gbk([title, '\n'], [[...title.slice(0, 3), 0xe3], '\n'])
    await writeTree({ 'a.txt': before })
    const content = '\ufffd\ufffd\ufffd\ufffd\n'
    expect(await app.invoke('FsService.writeFile', { path: file('a.txt'), content })).toEqual({
      error: expect.stringContaining('not UTF-8'),
    })
    // The refusal comes before anything is written.
    expect(await readFile(file('a.txt'))).toEqual(before)
  })

  testOnLinux('links, permissions and missing folders', async () => {
    await writeTree({ 'run.sh': 'old', 'first.txt': 'old' })
    // 751 is a mode that a newly created file would hardly get by itself, so it shows whether the
    // old one was kept.
    execFileSync('chmod', ['751', file('run.sh')])
    await symlink('run.sh', file('link.sh'))
    // A hard link: both names stand for one file. Putting a new file in the place of `second.txt`
    // would part them and leave the old text in `first.txt`.
    await link(file('first.txt'), file('second.txt'))
    // Writes go through the linked names, and the checks below read the names that they lead to.
    for (const name of ['link.sh', 'second.txt', 'new/folder/a.txt']) {
      const written = await app.invoke('FsService.writeFile', { path: file(name), content: 'new content' })
      expect(written).toEqual({ success: true })
    }
    // The link is still a link and has not become a file of its own.
    expect(await readlink(file('link.sh'))).toBe('run.sh')
    expect((await stat(file('run.sh'))).mode & 0o777).toBe(0o751)
    for (const name of ['run.sh', 'first.txt', 'new/folder/a.txt']) {
      expect(await readFile(file(name), 'utf8')).toBe('new content')
    }
  })

  test('of two who change the same text, the second is told', async () => {
    await writeTree({ 'a.txt': '\ufeffold' })
    // The hash covers the byte-order mark, since it is taken over the content as it lies on the
    // disk.
    const replaces = createHash('sha256').update('\ufeffold').digest('hex')
    const write = (content: string) =>
      app.invoke('FsService.writeFile', { path: file('a.txt'), content, replaces })
    // Both requests set out together with the hash of the old text. The first one changes the
    // file, after which the hash of the second no longer fits, and its text is not written.
    expect(await Promise.all([write('first'), write('second')])).toEqual([
      { success: true },
      { error: `Error: ${file('a.txt')} has changed since it was read.`, code: 'CHANGED' },
    ])
    expect(await readFile(file('a.txt'), 'utf8')).toBe('first')
  })

  test('of many texts that are written at once, the last one stays', async () => {
    // The folders do not exist at first, so the writes also meet while these are created.
    const path = file('new/folder/for/a.txt')
    const texts = Array.from({ length: 200 }, (_, index) => `text ${index}`)
    // The requests are sent in the order of the list without waiting for each other. The last text
    // can stay for certain only if they are carried out in that order.
    await Promise.all(texts.map((content) => app.invoke('FsService.writeFile', { path, content })))
    expect(await readFile(path, 'utf8')).toBe('text 199')
  })

  // `real` is given from `project`. Since `inside` leads to `outside`, the parent in
  // `inside/../c.txt` is that of `outside`, which gives `../c.txt`; working on the text alone
  // would give `c.txt`.
  testOnLinux.each([
    ['a file behind a linked folder', 'inside/a.txt', '../outside/a.txt'],
    ['one that does not exist yet', 'inside/new/b.txt', '../outside/new/b.txt'],
    ['a link to nothing, which starts from where it stands', 'inside/dangling', '../missing.txt'],
    ['what lies above a linked folder', 'inside/../c.txt', '../c.txt'],
    ['a missing folder and back', 'missing/../a.txt', 'a.txt'],
  ])('%s is found where it really is', async (_name, path, real) => {
    await writeTree({ 'project/x': '', 'outside/a.txt': '' })
    await symlink('../outside', file('project/inside'))
    // Its target counts from `outside`, where the link stands, and not from `project`, through
    // which it is reached.
    await symlink('../missing.txt', file('outside/dangling'))
    // The path is put together as text, since `join` would resolve its dots.
    expect(await app.invoke('FsService.realPath', { path: `${file('project')}/${path}` })).toEqual({
      path: join(file('project'), real),
    })
  })

  testOnLinux(
    'what was checked is read and written, or nothing is, whatever has become of its folder',
    async () => {
      await writeTree({ 'inside/a.txt': 'inside', 'outside/a.txt': 'outside' })
      const path = file('inside/a.txt')
      const checked = await app.invoke('FsService.realPath', { path })
      // Also tells the compiler that `path` is there from here on.
      if (checked.error !== undefined) throw new Error(checked.error)
      // Carries both the path as it was asked for and the place it led to when it was checked.
      const request = { path, realPath: checked.path }
      expect(await app.invoke('FsService.readText', request)).toEqual({ content: 'inside' })
      // The folder moves away and a link to another one takes its name. The path reads as before
      // but now leads to `outside/a.txt`.
      await rename(file('inside'), file('moved'))
      await symlink('outside', file('inside'))
      const moved = { error: expect.any(String), code: 'MOVED' }
      expect(await app.invoke('FsService.readText', request)).toEqual(moved)
      expect(await app.invoke('FsService.readText', { ...request, offset: 1 })).toEqual(moved)
      expect(await app.invoke('FsService.readFileBinary', request)).toEqual(moved)
      expect(await app.invoke('FsService.writeFile', { ...request, content: 'x' })).toEqual(moved)
      // The refused write must not have reached the file behind the link either.
      expect(await readFile(file('outside/a.txt'), 'utf8')).toBe('outside')
    },
  )

  testOnLinux('a write that breaks off leaves the old content', async () => {
    await writeTree({ 'a.txt': 'old' })
    const module = new URL('../../replace-file.ts', import.meta.url)
    // The write runs in a process of its own, since the limit on file sizes would otherwise hold
    // for the tests as well. With `-e`, the first argument after the script is `process.argv[1]`.
    const write = `import('${module}').then(({ replaceFile }) => replaceFile(process.argv[1], Buffer.alloc(1e6)))`
    // `ulimit -f 8` allows files of a few KB, so a write of 1,000,000 bytes breaks off on its way.
    // `exec "$@"` then turns the shell into Node, which keeps the limit.
    const { status } = spawnSync(
      '/bin/sh',
      ['-c', 'ulimit -f 8; exec "$@"', 'sh', process.execPath, '-e', write, file('a.txt')],
      { stdio: 'ignore' },
    )
    // Without a failure here the old content would prove nothing.
    expect(status).not.toBe(0)
    expect(await readFile(file('a.txt'), 'utf8')).toBe('old')
  })
})

describe('changing a folder', () => {
  const taken = { error: expect.stringContaining('exist'), code: 'EEXIST' }

  test('nothing takes the place of something else', async () => {
    await writeTree({ 'a.txt': 'a', 'b.txt': 'b', 'old/c.txt': 'c' })
    // A second name of the same file. On POSIX systems a plain rename of one onto the other
    // reports success and does nothing, so this case needs a check of its own.
    await link(file('a.txt'), file('same.txt'))
    // A file, a folder and another name of the file itself are all taken, for moving as well as
    // for creating.
    for (const path of ['b.txt', 'old', 'same.txt'].map(file)) {
      expect(await app.invoke('FsService.movePath', { from: file('a.txt'), to: path })).toEqual(taken)
      expect(await app.invoke('FsService.writeFile', { path, content: '', isNew: true })).toEqual(taken)
      expect(await app.invoke('FsService.makeDir', { path, isNew: true })).toEqual(taken)
    }
    expect(await readFile(file('b.txt'), 'utf8')).toBe('b')
    // Where the file system ignores case, the new name already leads to the file itself. This must
    // not count as taken.
    expect(await app.invoke('FsService.movePath', { from: file('a.txt'), to: file('A.txt') })).toEqual({
      success: true,
    })
    expect(readdirSync(folder).sort()).toEqual(['A.txt', 'b.txt', 'old', 'same.txt'])
  })

  testOnLinux('a link that leads nowhere has its place, too', async () => {
    await writeTree({ 'a.txt': 'a' })
    const path = file('link')
    // A check that follows links would find nothing here and take the name for free.
    await symlink('nowhere', path)
    expect(await app.invoke('FsService.movePath', { from: file('a.txt'), to: path })).toEqual(taken)
    expect(await app.invoke('FsService.writeFile', { path, content: '', isNew: true })).toEqual(taken)
    expect(await app.invoke('FsService.makeDir', { path, isNew: true })).toEqual(taken)
  })

  testOnLinux('a link to a folder can be looked into, and is deleted without what it leads to', async () => {
    await writeTree({ 'real/a.txt': 'a' })
    await symlink(file('real'), file('link'))
    // Maps each name in the folder to its type. `unpackFolder` turns the packed listing back into
    // entries.
    const types = async (followsLinks: boolean) => {
      const entries = await app.invoke('FsService.listDir', { path: folder, followsLinks })
      if (entries.error !== undefined) throw new Error(entries.error)
      return Object.fromEntries(unpackFolder(entries).map(({ name, type }) => [name, type]))
    }
    expect(await types(false)).toEqual({ real: 'directory', link: 'file' })
    expect(await types(true)).toEqual({ real: 'directory', link: 'directory' })
    // The link alone goes; following it would delete `a.txt` in the real folder.
    await app.invoke('FsService.deletePath', { path: file('link') })
    expect(readdirSync(folder)).toEqual(['real'])
    expect(await readFile(file('real/a.txt'), 'utf8')).toBe('a')
  })
})

describe('searching', () => {
  // Without `include` the search covers each kind of file, and without `path` the folder of the
  // test.
  const search = (pattern: string, include?: string, path = folder) =>
    app.invoke('FsService.grepFiles', { pattern, path, include })

  test('finds lines whatever their case, and tells what it has passed over', async () => {
    await writeTree({
      'a.ts': `first\n\t  Needle ${'x'.repeat(300)}\r\n`,
      'b/.env': 'needle',
      'node_modules/c.ts': 'needle',
      '.git/c.ts': 'needle',
      '.github/c.yml': 'needle',
      'b/c.pdf': 'needle',
      'b/d.ts': 'needle\0',
      'b/e.ts': Buffer.alloc(10 * 1024 * 1024 + 1, 'needle\n'),
    })
    // The link is not searched, or the line in `a.ts` would be found twice.
    await symlink('a.ts', file('link.ts'))
    // JavaScript does not accept `(?i)` at the start of an expression, so the search has to
    // understand it itself.
    const answer = await search('(?i)needle')
    // The line loses its white space in front and is cut at 200 characters: `Needle ` has 7, and
    // 193 of the 300 `x` remain. Folders, documents and large files that were passed over are
    // named, but `.git` and the file with a zero byte are not. The file in `b/e.ts` is one byte
    // larger than 10 MB.
    expect(answer).toEqual({
      results: expect.arrayContaining([
        { file: 'a.ts', line: 2, text: `Needle ${'x'.repeat(193)}` },
        { file: join('b', '.env'), line: 1, text: 'needle' },
        { file: join('.github', 'c.yml'), line: 1, text: 'needle' },
      ]),
      truncated: false,
      timedOut: false,
      searchTime: expect.any(Number),
      notSearched: ['node_modules'],
      documents: [join('b', 'c.pdf')],
      tooLarge: [join('b', 'e.ts')],
      more: [],
    })
    // `arrayContaining` would accept further results, so their number is checked as well.
    expect('results' in answer && answer.results).toHaveLength(3)
  })

  test('shows of a long line the part that matches', async () => {
    // The match stands behind some 600 characters, where a cut from the start of the line would
    // not show it. The pattern below is in small letters and finds it all the same.
    await writeTree({ 'a.md': `  ${'Rain. '.repeat(99)}Marta was 40. ${'Snow. '.repeat(99)}` })
    const { results } = (await search('marta was \\d+')) as { results: { text: string }[] }
    // The text has 200 characters again: the ellipsis, 50 in front of the match, 14 for the
    // sentence with its space, and 135 behind.
    expect(results[0]?.text).toMatch(/^….{50}Marta was 40\. .{135}$/)
  })

  test.each([
    ['the start of each line', '^b$', [2]],
    ['white space within a line alone', 'a\\s*b', [3]],
    ['what a line does not go on with', 'a(?!\\s*b)', [1]],
    ['a character other than some', 'b[^x]', [4]],
  ])('looks at each line for itself: %s', async (_name, pattern, lines) => {
    await writeTree({ 'a.txt': 'a\nb\na b\nbc' })
    const answer = await search(pattern)
    expect('results' in answer && answer.results.map(({ line }) => line)).toEqual(lines)
  })

  test.each([
    ['^import$', [1, 2]],
    ['\\r$', [1, 2]],
  ])('finds %s in a file from Windows', async (pattern, lines) => {
    await writeTree({ 'a.txt': '\ufeffimport\r\nimport\r\nimports' })
    const answer = await search(pattern)
    expect('results' in answer && answer.results.map(({ line }) => line)).toEqual(lines)
  })

  // Commas separate patterns, except within braces, and `!` takes files out. A pattern without a
  // slash counts at any depth, a folder stands for all that lies in it, and `.js` for the
  // extension. Case does not matter.
  test.each([
    ['*.TS, *.md', ['a.ts', 'b/c.md', 'b/c.test.ts']],
    ['./**/c.*', ['b/c.md', 'b/c.test.ts']],
    ['*.test.ts', ['b/c.test.ts']],
    ['*.d.ts', []],
    ['b/**', ['b/c.md', 'b/c.test.ts', 'b/d/e.js']],
    ['b\\*.js', []],
    ['E.js, {{x}}.py', ['b/d/e.js', '{{x}}.py']],
    ['?.ts', ['a.ts']],
    ['*.{ts, md}, e.js', ['a.ts', 'b/c.md', 'b/c.test.ts', 'b/d/e.js']],
    ['b/**/*.{js,md}', ['b/c.md', 'b/d/e.js']],
    ['**/d/**/*.js', ['b/d/e.js']],
    ['**/d/**', ['b/d/e.js']],
    ['d/', ['b/d/e.js']],
    ['b/d', ['b/d/e.js']],
    ['.js', ['b/d/e.js']],
    ['*.[jt]s', ['a.ts', 'b/c.test.ts', 'b/d/e.js']],
    ['*.ts, !**/*.test.ts', ['a.ts']],
    ['!b', ['a.ts', '{{x}}.py']],
    ['**/bin/*.js', ['bin/f.js']],
  ])('include %s', async (include, names) => {
    // `bin/f.js` turns up in the last case alone: `bin` is passed over unless the pattern names
    // it, even for `!b`.
    const files = ['a.ts', 'b/c.md', 'b/c.test.ts', 'b/d/e.js', '{{x}}.py', 'bin/f.js']
    // Every file holds the same text, so `include` alone decides which ones are found.
    await writeTree(Object.fromEntries(files.map((name) => [name, 'x'])))
    const answer = await search('x', include)
    expect('results' in answer && answer.results.map((result) => result.file).sort()).toEqual(
      names.map(normalize),
    )
  })

  test('what the list has no room for is counted', async () => {
    // 100 lines fill the list exactly. It then already counts as truncated, though no lines are
    // left over for `more`.
    await writeTree({ 'a.txt': 'x\n'.repeat(100) })
    expect(await search('x')).toMatchObject({ truncated: true, timedOut: false, more: [] })
    // Of 102 lines the list takes 100, and the other 2 are counted for their file.
    await writeTree({ 'a.txt': 'x\n'.repeat(102) })
    const answer = { truncated: true, timedOut: false, results: { length: 100 } }
    expect(await search('x')).toMatchObject({ ...answer, more: [{ file: 'a.txt', lines: 2 }] })
  })

  test('an expression that would run for years ends with what was found until then', async () => {
    // `(a+)+` can divide 60 letters in 2^59 ways, and the `!` behind them makes each one fail.
    // What was found in `a.txt` before must not be lost with it.
    await writeTree({ 'a.txt': 'needle', 'b.txt': `${'a'.repeat(60)}!` })
    // Called directly, since the test sets a time limit of 3 seconds.
    expect(await grepFiles({ pattern: '(a+)+\\s?$|needle', path: folder, limitMs: 3000 })).toMatchObject({
      results: [{ file: 'a.txt', line: 1, text: 'needle' }],
      truncated: false,
      timedOut: true,
    })
  })

  testOnLinux('a search that is cancelled leaves no thread behind', async () => {
    await writeTree({ 'a.txt': `${'a'.repeat(60)}!` })
    // Linux lists each thread of a process as an entry in this folder.
    const threads = () => readdirSync(`/proc/${app.process.pid}/task`).length
    const atRest = threads()
    const abort = new AbortController()
    const request = { pattern: '(a+)+\\s?$', path: folder }
    const answer = app.invoke('FsService.grepFiles', request, abort.signal)
    // Waits until the search has a thread. An abort before that would not show whether a running
    // one is ended.
    await vi.waitFor(() => expect(threads()).toBeGreaterThan(atRest), SOON)
    abort.abort()
    await expect(answer).rejects.toMatchObject({ name: 'AbortError' })
    // The expression would keep its thread busy far beyond this wait, so the number can fall back
    // only if the thread is stopped.
    await vi.waitFor(() => expect(threads()).toBeLessThanOrEqual(atRest), SOON)
  })

  // The last two cases merely look like such forms: `\\p{x` is an escaped backslash followed by
  // text, and in `arr\[\[:x:]` the brackets are escaped. They have to work as ordinary patterns.
  test.each([
    ['\\p{Han}+', '[\\u4e00-\\u9fff]'],
    ['[^\\p{L}]', '[a-z\\u00c0-\\u024f]'],
    ['a[[:digit:]]', '\\d'],
    ['[^[:space:]]+', '\\S'],
    ['\\\\p{x', undefined],
    ['arr\\[\\[:x:]', undefined],
  ])('of %s, which other tools know, it says what to write instead', async (pattern, instead) => {
    const error = expect.stringContaining(instead ?? '')
    // The folder is empty, so a pattern that is accepted answers an empty list.
    expect(await search(pattern)).toMatchObject(instead ? { error } : { results: [] })
  })

  test('a missing path is named before the pattern is looked at', async () => {
    // The pattern is wrong here as well, so the answer shows which check comes first. The same
    // pattern in an existing folder gets its own error below.
    expect(await search('(', undefined, file('no'))).toEqual({
      error: `Search path does not exist: ${file('no')}`,
      words: { reason: 'noFolder' },
    })
    expect(await search('(')).toEqual({
      error: expect.stringMatching(/^Invalid regex pattern: .*Unterminated/),
      words: { reason: 'badPattern' },
    })
  })

  test.each([
    ['**/*.ts', ['.github/a.ts', 'a.TS', 'app/[id]/page.ts'], ['bin', 'node_modules']],
    ['*', ['.github', 'a.TS', 'app', 'bin', 'node_modules'], []],
    ['*/', ['.github', 'app', 'bin', 'node_modules'], []],
    ['app/**', ['app/[id]', 'app/[id]/page.ts'], []],
    ['app/[id]/*', ['app/[id]/page.ts'], []],
    ['**/{node_modules,no}/*.ts', ['node_modules/c.ts'], ['bin']],
    ['bin/*', ['bin/b.ts'], []],
    ['no/*', [], []],
  ])('files such as %s', async (pattern, paths, notSearched) => {
    const files = ['a.TS', 'app/[id]/page.ts', '.github/a.ts', 'bin/b.ts', 'node_modules/c.ts']
    await writeTree(Object.fromEntries(files.map((name) => [name, ''])))
    const answer = await app.invoke('FsService.globFiles', { pattern, path: folder })
    // Gives the paths the same form on each system, and sorts them because their order is not part
    // of the test.
    const slashed = (names: string[]) => names.map((name) => name.replaceAll('\\', '/')).sort()
    if (answer.error !== undefined) throw new Error(answer.error)
    expect({ paths: slashed(answer.paths), notSearched: slashed(answer.notSearched) }).toEqual({
      paths,
      notSearched,
    })
  })

  test('a form of pattern that only some shells know is no search without a result', async () => {
    const error = expect.stringMatching(/^Cannot read the pattern/)
    // Some shells read this as a choice between endings. An empty result would look as if there
    // were no such files, so both kinds of search answer an error.
    const pattern = '*.@(js|ts)'
    expect(await app.invoke('FsService.globFiles', { pattern, path: folder })).toEqual({ error })
    expect(await search('x', pattern)).toEqual({ error })
  })
})

test('a watched file is reported after each change, however it was saved, until the first unwatch', async () => {
  const path = file('a.txt')
  const changes: string[] = []
  const end = app.on('FsService.fileChanged', (change) => changes.push(change.path))
  // Waits until the list holds exactly `count` reports, all for this path. A second report for one
  // change would make a later count fail.
  const reports = (count: number) => expect.poll(() => changes, SOON).toEqual(Array(count).fill(path))

  // Watching a file that does not exist fails and leaves nothing behind; it has to be asked for
  // again once the file is there.
  expect(await app.invoke('FsService.watchFile', { path })).toMatchObject({ code: 'ENOENT' })
  await writeTree({ 'a.txt': '1' })
  await app.invoke('FsService.watchFile', { path })
  // Watching twice gives neither two reports for a change nor the need to unwatch twice.
  await app.invoke('FsService.watchFile', { path })
  await app.invoke('FsService.writeFile', { path, content: '2' })
  await reports(1)
  await writeTree({ b: '3' })
  // Many editors save like this: a new file takes the place of the old one. A watch that clung to
  // the old file would miss this change or the `4` that follows.
  await rename(file('b'), path)
  await reports(2)
  await writeFile(path, '4')
  await reports(3)

  // Unwatching comes right after this change, and its report must not arrive any more; the count
  // stays at 3.
  await writeFile(path, '5')
  await app.invoke('FsService.unwatchFile', { path })
  await writeFile(path, '6')
  // Gives a late report the time to arrive, since its absence cannot be waited for in any other
  // way.
  await new Promise((resolve) => setTimeout(resolve, 500))
  end()
  expect(changes).toHaveLength(3)
})

test('what a page watched is no longer watched once it has left', async () => {
  const path = file('a.txt')
  await writeTree({ 'a.txt': '1' })
  await app.invoke('FsService.watchFile', { path })
  // A second page connects and takes the place of the first, which never unwatched its file.
  const next = connect(app.address)
  // Once this is answered the new connection works, so the change below happens after the first
  // page has left.
  await next.invoke('AppInfo.ping')
  await writeFile(path, '2')
  const changes: string[] = []
  next.on('FsService.fileChanged', (change) => changes.push(change.path))
  // Leaves time for a report that would wrongly reach the new page.
  await new Promise((resolve) => setTimeout(resolve, 500))
  next.close()
  expect(changes).toEqual([])
})
