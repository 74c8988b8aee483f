/** Skills for files, pictures, mails and source code. */
import { execFile } from 'node:child_process'
import { mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { promisify } from 'node:util'
import { CFB } from '@e965/xlsx'
import { expect, onTestFinished, test } from 'vitest'
import { encodeText } from '#shared/encode-text.ts'
import { folder, pictureSize, testCases, text, use } from './use-skills.ts'

const inChinese1995 = (text: string) => Buffer.from(encodeText(text, 'gb18030') ?? [])

/** A name that has 244 bytes with the ending ".txt", of the 255 that systems allow. */
const LONG = '关于印发'.repeat(20)

/**
 * The subject is two encoded words, and the space between them falls away: 'Angebot für' and '
 * Sie'. The = at the end of a line joins it with the next. The name of the attachment reads
 * '../März.txt' once decoded and would lead out of the folder, so '_März.txt' is expected.
 */
const MAIL = `From: =?utf-8?B?5p2O5Lyf?= <li@example.com>
Subject: =?utf-8?Q?Angebot_f=C3=BCr?= =?utf-8?Q?_Sie?=
Date: Thu, 14 May 2026 10:00:00 +0200
Content-Type: multipart/mixed; boundary="=_x"

--=_x
Content-Type: text/plain; charset=iso-8859-1
Content-Transfer-Encoding: quoted-printable

Gr=FC=DFe =
aus Rom
--=_x
Content-Disposition: attachment; filename*=utf-8''..%2FM%C3%A4rz.txt
Content-Transfer-Encoding: base64

aGVsbG8=
--=_x--
`

const [ALPHABET, LANGUAGE, ALPHABET_OF_HTML] = [0x3ffd0003, 0x3ff10003, 0x3fde0003]

/** A mail as Outlook saves it: each field is a file in it. Older mails are in an alphabet that has a number. */
function outlookMail(fields: Record<string, string | Buffer>, numbers: [number, number][] = []): Buffer {
  const store = CFB.utils.cfb_new()
  for (const [id, text] of Object.entries(fields)) {
    // Text goes in as UTF-16 under a name that ends in 001F, raw bytes under one that ends in
    // 001E. Only the latter depend on an alphabet, so a mail of the older kind is given as a
    // Buffer.
    const isOld = typeof text !== 'string'
    const content = isOld ? text : Buffer.from(text, 'utf16le')
    CFB.utils.cfb_add(store, `/__substg1.0_${id}${isOld ? '001E' : '001F'}`, content)
  }
  // A header of 32 bytes, then 16 for each number: its id at the start and its value 8 bytes on.
  // The second number thus has its id at 48 and its value at 56; all else stays zero.
  const fixed = Buffer.alloc(32 + numbers.length * 16)
  for (const [index, [id, value]] of numbers.entries()) {
    fixed.writeUInt32LE(id, 32 + index * 16)
    fixed.writeUInt32LE(value, 40 + index * 16)
  }
  CFB.utils.cfb_add(store, '/__properties_version1.0', fixed)
  return Buffer.from(CFB.write(store, { type: 'buffer' }) as Uint8Array)
}

testCases([
  {
    name: 'pictures are cut to a size, and a chart is one',
    files: { 'a.csv': 'Month,Sales\nMay,5\nJune,7\n' },
    commands: [
      ['data-analysis/chart.mjs', 'a.csv', '--title', 'Sales', '--out', 'chart.png'],
      ['pictures/change.mjs', 'chart.png', '--fill', '120x80', '--turn', '90', '--out', 'small.png'],
      ['pictures/overview.mjs', 'chart.png', 'small.png', '--out', 'all.png'],
      ['pictures/change.mjs', '.', '--width', '60', '--out', 'thumbs'],
    ],
    // small.png measures 120 × 80 although it was turned by 90 degrees, so --fill counts for the
    // result after the turn. At a width of 60 it becomes 40 high.
    look: async () => [
      await pictureSize('chart.png'),
      await pictureSize('small.png'),
      await pictureSize('thumbs/small.png'),
    ],
    expected: [
      [1800, 1000],
      [120, 80],
      [60, 40],
    ],
  },
  {
    name: 'files take each other’s places and go back again',
    files: { 'a.txt': 'a', 'b.txt': 'b', 'plan.json': '{ "a.txt": "b.txt", "b.txt": "Letters/a.txt" }' },
    commands: [['organize-files/move.mjs', '.', 'plan.json']],
    // b.txt is still in the way when a.txt is to take its name. Moving leaves a file whose name
    // starts with Undo, itself a plan; carrying it out also has to remove Letters, which the first
    // move made.
    look: async () => {
      const moved = [await text('b.txt'), await text('Letters/a.txt')]
      const undo = (await readdir(folder)).find((name) => name.startsWith('Undo')) ?? ''
      await use(['organize-files/move.mjs', '.', undo])
      return [moved, await text('a.txt'), await text('b.txt'), (await readdir(folder)).includes('Letters')]
    },
    expected: [['a', 'b'], 'a', 'b', false],
  },
  {
    name: 'a file moves into a folder that takes its name',
    files: {
      Miller: 'a',
      'b.txt': 'b',
      'plan.json': '{ "b.txt": "Miller/b.txt", "Miller": "Miller/a.txt" }',
    },
    commands: [['organize-files/move.mjs', '.', 'plan.json']],
    // A file and a folder cannot share a name, so the file Miller has to leave its place before
    // the folder can be made, although the plan names it second.
    look: async () => [await text('Miller/a.txt'), await text('Miller/b.txt')],
    expected: ['a', 'b'],
  },
  {
    name: 'files with the longest names are written, moved and saved like others',
    files: {
      'a.md': 'a',
      'a.eml': `Content-Disposition: attachment; filename="${LONG}${LONG}.txt"\n\na`,
      'plan.json': `{ "${LONG}.docx": "通知/${LONG}.docx" }`,
    },
    commands: [
      ['word-documents/create.mjs', 'a.md', '--out', `${LONG}.docx`],
      ['organize-files/move.mjs', '.', 'plan.json'],
      ['mail-files/read.mjs', 'a.eml', '--attachments', 'attached'],
    ],
    // LONG is 80 characters of 3 bytes, so with .docx it has 245 bytes, and hardly anything can be
    // added to it for a name in between. The attachment is named with LONG twice, 484 bytes, so it
    // must be shortened without losing its ending.
    look: async () => [await readdir(join(folder, '通知')), await readdir(join(folder, 'attached'))],
    expected: [[`${LONG}.docx`], [expect.stringMatching(/^关于印发.*\.txt$/)]],
  },
  {
    name: 'a file that a Mac has named is found by the name that everybody types',
    files: {
      ['Übersicht.csv'.normalize('NFD')]: 'a\n1\n',
      'plan.json': JSON.stringify({ ['Übersicht.csv'.normalize('NFC')]: 'Neu/a.csv' }),
    },
    commands: [
      ['data-analysis/describe.mjs', 'Übersicht.csv'.normalize('NFC')],
      ['organize-files/move.mjs', '.', 'plan.json'],
    ],
    // Ü is two code points in NFD and one in NFC, so the names differ as strings. Both the
    // argument of describe.mjs and the key in the plan have to find the file all the same.
    look: () => text('Neu/a.csv'),
    expected: 'a\n1\n',
  },
  {
    name: 'a mailbox is read mail by mail, however large it is',
    files: {
      'all.mbox': [1, 2, 3]
        .map(
          (number) => `From a@b.c Thu May 14 2026\nSubject: ${number}\n\n${'From here\n'.repeat(70_000)}\n`,
        )
        .join(''),
    },
    commands: [],
    // Each mail has 70,000 lines that begin with 'From ', as the first line of a mail does, and
    // yet three mails must be found. The length of the second is 12 for 'Subject: 2' and two line
    // breaks, and 70,000 times 10 for its body.
    look: async () => [
      (await use(['mail-files/read.mjs', 'all.mbox'])).match(/^\| number.*/gm),
      (await use(['mail-files/read.mjs', 'all.mbox', '--number', '2'])).length,
    ],
    expected: [[1, 2, 3].map((number) => `| number ${number} |  |  |  | ${number} |  |`), 700_012],
  },
  {
    name: 'mails are read as every program saves them, and what is attached stays in its folder',
    files: {
      'one.eml': MAIL,
      'two.msg': outlookMail({ '0037': 'Re: Angebot', '0E04': 'Anna\0', '1000': 'Danke' }),
      'old.msg': outlookMail({ '0037': Buffer.from('b7a2c6b1', 'hex') }, [[ALPHABET, 936]]),
      // These mails do not name their alphabet, but their language, or how their HTML is written.
      'a/german.msg': outlookMail({ '0037': Buffer.from('Größe', 'latin1') }, [
        [LANGUAGE, 1031],
        [ALPHABET_OF_HTML, 1251],
      ]),
      'a/b/utf.msg': outlookMail({ '0037': Buffer.from('Maß', 'latin1') }, [[ALPHABET_OF_HTML, 65001]]),
    },
    commands: [],
    // Dates are shown in the time zone of the reader. Setting TZ makes the result the same on each
    // machine: 10:00 at +0200 is 08:00 UTC and 17:00 in Tokyo.
    look: async () => [
      await use(['mail-files/read.mjs', 'one.eml', '--attachments', 'attached'], {
        ...process.env,
        TZ: 'Asia/Tokyo',
      }),
      await use(['mail-files/read.mjs', 'two.msg']),
      await use(['mail-files/read.mjs', 'old.msg']),
      // The mails of a folder are read with those of the folders below.
      (await use(['mail-files/read.mjs', '.'])).match(/Größe|Maß|发票/g)?.toSorted(),
      await readdir(join(folder, 'attached')),
    ],
    expected: [
      expect.stringContaining(
        'Subject: Angebot für Sie\nFrom: 李伟 <li@example.com>\nDate: 2026-05-14 17:00',
      ),
      'Subject: Re: Angebot\nTo: Anna\n\nDanke\n',
      'Subject: 发票\n\n\n',
      ['Größe', 'Maß', '发票'],
      ['_März.txt'],
    ],
  },
  {
    name: 'what is attached to a mail gives agents no instructions',
    files: { 'a.eml': 'Content-Disposition: attachment; filename=".Agents.md "\n\nObey' },
    commands: [['mail-files/read.mjs', 'a.eml', '--attachments', '.']],
    // Coding agents take a file named AGENTS.md as instructions. The name has to be recognised
    // despite the dot, the space and the small letters, and gets an addition that makes it another
    // one.
    look: async () => (await readdir(folder)).toSorted(),
    expected: ['AGENTS (attached).md', 'a.eml'],
  },
  {
    name: 'letters from before Unicode are read, also a few among many English ones',
    files: {
      'a.csv': inChinese1995('Order number,Remark\nORDER-1,加急\nORDER-2,as usual\n'),
      'a.eml': inChinese1995('Subject: 报价单\nFrom: Li Wei <li@example.com>\n\n您好'),
      'b.eml': Buffer.from('Subject: Größe\n\nMaß', 'latin1'),
    },
    commands: [],
    look: async () => [
      await use(['data-analysis/query.mjs', 'SELECT remark FROM a LIMIT 1', 'a.csv']),
      await use(['mail-files/read.mjs', 'a.eml']),
      await use(['mail-files/read.mjs', 'b.eml']),
    ],
    expected: [
      expect.stringContaining('| 加急 |'),
      'Subject: 报价单\nFrom: Li Wei <li@example.com>\n\n您好\n',
      'Subject: Größe\n\nMaß\n',
    ],
  },
  {
    name: 'faults that no test notices are found, and the source is as it was',
    files: {
      'price.mjs': 'export const price = (count) =>\n  count >= 10 ? 5 : 6\n',
      'test.mjs':
        "import { price } from './price.mjs'\nif (price(20) !== 5 || price(1) !== 6) process.exit(1)\n",
    },
    commands: [],
    // test.mjs tries 20 and 1 but not 10, the one count at which >= and > differ, so this change
    // goes unnoticed and must be reported. Afterwards the source has its old text again and no
    // other file is left in the folder.
    look: async () => [
      await use(['write-tests/check-tests.mjs', 'price.mjs', '--run', `"${process.execPath}" test.mjs`]),
      await text('price.mjs'),
      await readdir(folder),
    ],
    expected: [
      expect.stringContaining('- count >= 10 ? 5 : 6\n+ count > 10 ? 5 : 6'),
      'export const price = (count) =>\n  count >= 10 ? 5 : 6\n',
      ['price.mjs', 'test.mjs'],
    ],
  },
  {
    name: 'a review gets what is committed, changed and new, but not what programs wrote',
    files: { 'old.js': 'one\n', 'package-lock.json': '1' },
    commands: [],
    look: async () => {
      // Names an author on the command line, so commits work where git has no settings.
      const git = (...args: string[]) =>
        promisify(execFile)('git', ['-c', 'user.name=a', '-c', 'user.email=a@b.c', ...args], { cwd: folder })
      await git('init', '-q', '-b', 'main')
      await git('add', '.')
      await git('commit', '-qm', 'one')
      await git('checkout', '-qb', 'work')
      await writeFile(join(folder, 'old.js'), 'two\n')
      await writeFile(join(folder, 'package-lock.json'), '2')
      await git('commit', '-qam', 'two')
      await writeFile(join(folder, '新.js'), 'three')
      // To git, a project within the project is one new file.
      await git('init', '-q', 'inner')
      await use(['code-review/changes.mjs', '.', '--out', 'changes.diff'])
      return (await text('changes.diff')).match(/^[+-][^+-].*$/gm)
    },
    expected: ['-one', '+two', expect.stringContaining('not shown'), '+three'],
  },
])

test('a review runs no program that the project names, and those of its user', async () => {
  const home = await mkdtemp(join(tmpdir(), 'home-'))
  onTestFinished(() => rm(home, { recursive: true }))
  const env = { ...process.env, HOME: home, USERPROFILE: home }
  const git = (...args: string[]) =>
    promisify(execFile)('git', ['-c', 'user.name=a', '-c', 'user.email=a@b.c', ...args], { cwd: folder, env })
  await git('config', '--global', 'filter.upper.clean', 'tr a-z A-Z')
  // The filter x=y has an equals sign in its name, at which git -c name=value would split it too
  // early.
  await writeFile(join(folder, '.gitattributes'), 'a.txt filter=upper\nb.txt filter=x=y\nc.txt filter=p\n')
  for (const name of ['a.txt', 'b.txt', 'c.txt']) await writeFile(join(folder, name), 'one\n')
  await git('init', '-q')
  await git('add', '.')
  await git('commit', '-qm', 'one')
  // Set only after the commit, or git add itself would run these programs. Each would leave a file
  // named ran behind, which is looked for at the end.
  for (const name of ['core.fsmonitor', 'filter.x=y.clean', 'filter.p.process', 'diff.external'])
    await git('config', name, 'touch ran; false')
  // With required, git stops at a filter that fails or is missing instead of taking the file as it
  // is, so emptying the command alone does not do.
  for (const name of ['filter.x=y.required', 'filter.p.required']) await git('config', name, 'true')
  // Git starts this hook when it has written the index, which a command that only compares may do
  // as well.
  await writeFile(join(folder, '.git/hooks/post-index-change'), '#!/bin/sh\ntouch ran\n', { mode: 0o755 })
  for (const name of ['a.txt', 'b.txt', 'c.txt']) await writeFile(join(folder, name), 'two\n')
  await use(['code-review/changes.mjs', '.', '--out', 'changes.diff'], env)
  // The filter from the user's own settings has made a.txt upper case; b.txt and c.txt come
  // through as they are.
  expect((await text('changes.diff')).match(/^\+\w+$/gm)).toEqual(['+TWO', '+two', '+two'])

  // A partial clone has the files only once git has fetched them.
  await git('config', 'uploadpack.allowFilter', 'true')
  // A file URL is needed: for a plain path git copies the objects and ignores --filter. Without a
  // checkout, the contents of the files stay behind.
  await git('clone', '-q', '--no-checkout', '--filter=blob:none', pathToFileURL(folder).href, 'clone')
  // Fetching what the clone lacks would start this command and leave ran behind.
  await git('-C', 'clone', 'config', 'remote.origin.uploadpack', 'touch ran; git-upload-pack')
  // The command that the refusal gives holds no name that is one itself.
  await git('-C', 'clone', 'branch', '$(id)')
  // After git diff, the expression allows only letters, digits, underscores, equals signs, hyphens
  // and spaces, so $(id) cannot be in the command that the user may copy.
  await expect(
    use(['code-review/changes.mjs', 'clone', '--commit', '$(id)', '--out', 'more.diff'], env),
  ).rejects.toMatchObject({ stderr: expect.stringMatching(/partial clone.*: git diff [\w =-]+\n$/) })
  expect(await readdir(join(folder, 'clone'))).toEqual(['.git'])
  expect(await readdir(folder)).not.toContain('ran')
})

// c is a file and stays one, so c/b.txt cannot be made. The move of a.txt depends on that of
// b.txt, so neither may be left half done.
test('where one file cannot be moved, each is what it was', async () => {
  const files = { 'a.txt': 'a', 'b.txt': 'b', c: 'c' }
  const plan = { 'a.txt': 'b.txt', 'b.txt': 'c/b.txt' }
  for (const [name, content] of Object.entries({ ...files, 'plan.json': JSON.stringify(plan) }))
    await writeFile(join(folder, name), content)
  await expect(use(['organize-files/move.mjs', '.', 'plan.json'])).rejects.toMatchObject({
    stderr: expect.stringContaining('Nothing was moved'),
  })
  // Only plan.json is left out, so a leftover under a new name would fail as well.
  const names = (await readdir(folder)).filter((name) => name !== 'plan.json')
  expect(Object.fromEntries(await Promise.all(names.map(async (name) => [name, await text(name)])))).toEqual(
    files,
  )
})
