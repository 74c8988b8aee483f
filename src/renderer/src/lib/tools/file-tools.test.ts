import { spawnSync } from 'node:child_process'
import { mkdir, readFile, rm, symlink, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { encodeText } from '#shared/encode-text.ts'
import type { Application } from '#tests/support/application.ts'
import { startApplicationForPage } from '#tests/support/page-modules.ts'
import { item, numberedHeading, writeWordFile } from '#tests/support/word-file.ts'
import { makeWorkbook } from '#tests/support/workbook.ts'
import type { ToolContext } from './tool-types.ts'

/** For tests with links, which only administrators can make on Windows, or with limits on a process, which Windows lacks. */
const testOnLinux = test.runIf(process.platform === 'linux')

let app: Application
let context: ToolContext
let registry: typeof import('../agent/tool-registry.ts').toolRegistry
let folders = 0

beforeAll(async () => {
  app = await startApplicationForPage()
  registry = (await import('../agent/tool-registry.ts')).toolRegistry
  await (await import('./families.ts')).registerAllTools()
})
afterAll(() => app.close())
beforeEach(async () => {
  const { ipcClient } = await import('../../base/ipc/ipc-client.ts')
  const workingFolder = join(app.home, `project-${folders++}`)
  await mkdir(workingFolder)
  context = { workingFolder, sessionId: 'session', signal: new AbortController().signal, ipc: ipcClient }
})

const file = (name: string) => join(context.workingFolder ?? '', name)
const run = async (name: string, input: Record<string, unknown>, more?: Partial<ToolContext>) => {
  const { content: answer } = await registry.execute(name, input, { ...context, ...more })
  if (typeof answer !== 'string' || !/^[[{]/.test(answer)) return answer
  return JSON.parse(answer)
}
const edit = (old_string: string, new_string: string, replace_all?: boolean) => ({
  file_path: 'a.txt',
  old_string,
  new_string,
  replace_all,
})

test.each([
  ['all of them, once each', 'aaa', edit('aa', 'b', true), 'ba'],
  ['dollar signs as they stand', 'a.c abc', edit('a.c', "$& $1 $' $$"), "$& $1 $' $$ abc"],
  ['the beginning, behind the byte-order mark', '\ufeffa\r\n', edit('', 'x\n'), '\ufeffx\r\na\r\n'],
  ['lines that end like those of the file', 'a\r\nb\r\nc', edit('a\nb', 'x\ny\nz'), 'x\r\ny\r\nz\r\nc'],
  ['a place with its own line ends', 'a\nb\r\nc\r\n', edit('a\n', 'x\ny\n'), 'x\ny\nb\r\nc\r\n'],
  [
    'one line of several, each with an end of its own',
    'a\r\nb\nc\r\n',
    edit('a\nb\nc', 'a\nx\nc'),
    'a\r\nx\nc\r\n',
  ],
  ['line ends that are named', 'a\r\nb\r\n', edit('\r\n', '\n', true), 'a\nb\n'],
  ['no more than one place, without a last line end', 'a\r\nb\n\tc ', edit('b', 'x'), 'a\r\nx\n\tc '],
])('an edit changes %s', async (_name, before, input, after) => {
  await writeFile(file('a.txt'), before)
  expect(await run('Edit', input)).toEqual({ success: true })
  expect(await readFile(file('a.txt'), 'utf8')).toBe(after)
})

test('an edit that fits several places changes the first, and its agent learns of the others', async () => {
  await writeFile(file('a.txt'), 'a\r\nb\r\na\r\nb')
  const note = expect.stringMatching(
    /the text of old_string, .* in line 1. The same text also stands in line 3\./,
  )
  expect(await run('Edit', edit('a\nb', 'x'))).toEqual({ success: true, note })
  expect((await run('Edit', edit('x', 'x'))).note).toMatch(/^Nothing has changed/)
  const edits = [edit('x', 'b'), edit('a', 'b'), edit('b', 'c')]
  const answer = await run('MultiEdit', { file_path: 'a.txt', edits })
  expect(answer).toEqual({ success: true, note: expect.stringContaining('the text of edits[2], and') })
  expect(await readFile(file('a.txt'), 'utf8')).toBe('c\r\nb\r\nb')
})

test.each([
  ['.B \\-\\-hard', '.B --hard', '. Most like it is line 2: `.B \\-\\-hard`'],
  ['  call( one,two )', 'start()\n\tcall(one, two)\nend()', '. Most like it is line 2: `call( one,two )`'],
  ['anything', 'else', ''],
])('an edit that finds nothing names the line that it may mean: %s', async (line, oldText, hint) => {
  await writeFile(file('a.txt'), `start()\n${line}\n`)
  expect(await run('Edit', edit(oldText, 'x'))).toEqual({ error: `old_string not found in file${hint}` })
})

test('an edit leaves the bytes of another encoding alone', async () => {
  const [umlaut, line] = [Buffer.from([0xe4, 0xf6]), Buffer.from('=1\r\n')]
  await writeFile(file('a.txt'), Buffer.concat([umlaut, line, umlaut, line]))
  expect(await run('Edit', edit('=1', '=2'))).toMatchObject({ success: true })
  expect(await readFile(file('a.txt'))).toEqual(Buffer.concat([umlaut, Buffer.from('=2\r\n'), umlaut, line]))
})

test.each([
  ['gbk', '标题=1\r\n备注=张喆\r\n', '备注=张喆', '备注=€5，李玥'],
  ['windows-1252', 'Größe=1\nFuß', 'Fuß', 'Füße'],
  ['windows-1252', 'État : « terminé »\n„Spaß“', '„Spaß“', '„Süß“'],
])('agents read, find and change a text in %s, which it stays', async (encoding, before, from, to) => {
  const encode = (text: string) => Buffer.from(encodeText(text, encoding) ?? [])
  await writeFile(file('a.txt'), encode(before))
  expect(await run('Read', { file_path: 'a.txt' })).toBe(before)
  expect(await run('Read', { file_path: 'a.txt', offset: 2, limit: 1 })).toContain(`2\t${from}`)
  expect(JSON.stringify(await run('Grep', { pattern: from }))).toContain(from)
  expect(await run('Edit', edit(from, to))).toEqual({ success: true })
  expect(await readFile(file('a.txt'))).toEqual(encode(before.replace(from, to)))
  expect(await run('Edit', edit(to, '😀'))).toEqual({ error: expect.stringContaining(encoding) })
  expect(await run('Write', { file_path: 'a.txt', content: from })).toMatchObject({ success: true })
  expect(await readFile(file('a.txt'))).toEqual(encode(from))
})

test.each([
  ['has no mark that nobody asked for', undefined, '姓名\n', '姓名\n'],
  ['has the mark that it is given', undefined, '\ufeff姓名\n', '\ufeff姓名\n'],
  ['has the mark that a model spells out', undefined, '\\uFEFF姓名\n', '\ufeff姓名\n'],
  ['gets a mark', '姓名\n', '\ufeff姓名\n', '\ufeff姓名\n'],
  ['keeps its mark and its line ends', '\ufeff姓名\r\n1\r\n', '名\n1\n2\n', '\ufeff名\r\n1\r\n2\r\n'],
  ['keeps a mark alone', '\ufeff', '姓名\n', '\ufeff姓名\n'],
  ['keeps the ends of lines that stay', 'a\r\nb\nc\nd\n', 'a\nb\nx\ny\nd\n', 'a\r\nb\nx\ny\nd\n'],
  ['can be started as a script', '#!/bin/sh\r\nls\r\n', '#!/bin/sh\nls\n', '#!/bin/sh\nls\n'],
  ['gets the line ends that it is given', '\ufeffa\r\nb\n', 'a\nb\r\n', '\ufeffa\nb\r\n'],
])('a file that is written %s', async (_name, before, content, after) => {
  if (before !== undefined) await writeFile(file('a.csv'), before)
  await run('Read', { file_path: 'a.csv' })
  const write = { file_path: 'a.csv', content }
  // The second write needs no reading before it, since the agent knows what it has written.
  for (let time = 0; time < 2; time++) {
    expect(await run('Write', write)).toMatchObject({ success: true })
    expect(await readFile(file('a.csv'), 'utf8')).toBe(after)
  }
})

test('a text in an old encoding stays one, however long it is', async () => {
  const encode = (text: string) => Buffer.from(encodeText(text, 'gbk') ?? [])
  const before = Buffer.concat(Array(400_000).fill(encode('备注=张喆 已改\n')))
  await writeFile(file('a.txt'), Buffer.concat([before, encode('价格=1')]))
  expect(await run('Edit', edit('价格=1', '价格=€5，李玥'))).toEqual({ success: true })
  expect((await readFile(file('a.txt'))).equals(Buffer.concat([before, encode('价格=€5，李玥')]))).toBe(true)
})

test('one broken sign makes no other encoding of a text in UTF-8', async () => {
  const broken = (text: string) => Buffer.concat([Buffer.from(text), Buffer.of(0xe9, 0x0a)])
  await writeFile(file('a.txt'), broken('Müller'))
  expect(await run('Edit', edit('Müller', 'Möller'))).toEqual({ success: true })
  expect(await readFile(file('a.txt'))).toEqual(broken('Möller'))
})

test('a list of edits is applied step by step, and wholly or not at all', async () => {
  const first = { old_string: '', new_string: 'one\n' }
  const edits = (...edits: unknown[]) => run('MultiEdit', { file_path: 'new/a.txt', edits })
  expect(await edits(first, { old_string: 'one', new_string: 'two' })).toEqual({ success: true })
  expect(await readFile(file('new/a.txt'), 'utf8')).toBe('two\n')

  const failures = [
    [{ old_string: 'one', new_string: 'x' }, 'old_string not found in file'],
    [{ old_string: 'x', new_string: 'x' }, 'old_string and new_string must differ'],
    [
      { old_string: '', new_string: 'x', replace_all: true },
      'cannot use replace_all with an empty old_string',
    ],
    [{ old_string: 'x' }, 'requires a string new_string'],
    [{ new_string: 'x' }, 'requires an old_string string'],
    ['x', 'must be an object'],
  ] as const
  for (const [wrong, problem] of failures) {
    const answer = await edits({ old_string: 'two', new_string: 'three' }, wrong)
    expect(answer).toEqual({ error: `MultiEdit edits[1] ${problem}` })
  }
  expect(await readFile(file('new/a.txt'), 'utf8')).toBe('two\n')
})

test('what cannot be done says so, and leaves everything as it was', async () => {
  await mkdir(file('folder'))
  await writeFile(file('program'), Buffer.from([127, 69, 76, 70, 0, 1]))
  await writeFile(file('utf-16.txt'), 'a\r\n', 'utf16le')
  await writeFile(file('photo.png'), 'picture')
  await writeFile(file('photo.heic'), 'picture')
  await writeFile(file('paper.pdf'), '%PDF-1.7\n1 0 obj')
  await writeFile(file('long.txt'), 'word\n'.repeat(100_000))
  await writeFile(file('long.pdf'), `%PDF-1.7\n${'word\n'.repeat(100_000)}`)
  const change = { old_string: 'picture', new_string: 'x' }
  const cases: [string, Record<string, unknown>, RegExp][] = [
    ['Read', { file_path: 'missing' }, /ENOENT/],
    ['Edit', { file_path: 'missing', ...change }, /ENOENT/],
    ['Read', { file_path: 'folder' }, /folder is not a file/],
    ['Write', { file_path: 'folder', content: '' }, /^Write failed: .*folder is not a file/],
    ['MultiEdit', { file_path: 'folder', edits: [change] }, /^MultiEdit read failed: .*not a file/],
    ['Read', { file_path: 'program' }, /binary/],
    ['Edit', { file_path: 'utf-16.txt', old_string: 'a', new_string: 'bc' }, /UTF-16/],
    ['MultiEdit', { file_path: 'utf-16.txt', edits: [{ old_string: '', new_string: 'x' }] }, /UTF-16/],
    ['Read', { file_path: 'paper.pdf', limit: 9 }, /one of the skills/],
    ['Read', { file_path: 'long.pdf' }, /one of the skills/],
    ['Read', { file_path: 'long.pdf', offset: 9, limit: 60_000 }, /one of the skills/],
    ['Read', { file_path: 'photo.heic' }, /Convert it to PNG/],
    ['Read', { file_path: 'long.txt', offset: 9, limit: 60_000 }, /no more than 256 KB/],
    [
      'Read',
      { file_path: 'long.txt', offset: 200_000 },
      /long\.txt has 100000 lines, so there is none from line 200000 on/,
    ],
    ['Read', { file_path: 'long.txt' }, /no more than 256 KB .*offset and limit/],
    ['Edit', { file_path: 'photo.png', ...change }, /only supports text files/],
    ['MultiEdit', { file_path: 'photo.png', edits: [change] }, /only supports text files/],
    ['Edit', { file_path: 'long.txt', ...change }, /^old_string not found in file$/],
    ['Edit', { file_path: 'long.txt', ...change, replace_all: true }, /^old_string not found in file$/],
    ['Write', { file_path: ' ', content: '' }, /^Write requires a non-empty "file_path" string$/],
    ['Write', { file_path: 'x' }, /^Write requires a "content" string$/],
    ['OpenPreview', { file_path: 'missing.html' }, /ENOENT/],
    ['OpenPreview', { file_path: 'program' }, /cannot be shown/],
    ['LS', { path: 'missing' }, /ENOENT/],
    ['Glob', { pattern: '*', path: 'missing' }, /no such folder/],
    ['Grep', { pattern: '(' }, /Invalid regex pattern/],
  ]
  for (const [tool, input, error] of cases) {
    expect(await run(tool, input), tool).toEqual({ error: expect.stringMatching(error) })
  }
  const left = (await run('LS', { ignore: ['*.txt', '**/folder/'] })) as { name: string }[]
  expect(left.map(({ name }) => name).sort()).toEqual([
    'long.pdf',
    'paper.pdf',
    'photo.heic',
    'photo.png',
    'program',
  ])
  expect(await readFile(file('photo.png'), 'utf8')).toBe('picture')
  expect(await readFile(file('utf-16.txt'), 'utf16le')).toBe('a\r\n')
})

test.each(['Read', 'LS', 'OpenPreview'])(
  '%s names the code by which its user is told what is missing',
  async (name) => {
    const { failure } = await registry.execute(name, { file_path: 'missing', path: 'missing' }, context)
    expect(failure?.reason).toBe('ENOENT')
  },
)

test('reading gives texts, lines and pictures', async () => {
  await writeFile(file('a.txt'), 'a\nb\nc\n')
  await writeFile(file('a.svg'), '<svg/>')
  await writeFile(file('a.PNG'), 'png')
  expect(await run('Read', { file_path: 'a.txt', offset: null })).toBe('a\nb\nc\n')
  expect(await run('Read', { file_path: 'a.txt', offset: '2', limit: 1 })).toBe('2\tb')
  expect(await run('Read', { file_path: 'a.svg' })).toBe('<svg/>')
  const source = { type: 'base64', mediaType: 'image/png', data: 'cG5n' }
  expect(await run('Read', { file_path: 'a.PNG' })).toEqual([{ type: 'image', source }])
  expect(await run('Glob', { pattern: '*.txt' })).toEqual(['a.txt'])
  expect(await run('Grep', { pattern: 'B', include: '*.txt' })).toMatchObject({
    results: [{ file: 'a.txt', line: 2, text: 'b' }],
  })
})

test('reading gives the text of Word documents and workbooks', async () => {
  await writeWordFile(file('terms.docx'), [numberedHeading('clauses', 'Goods'), item('clauses', 1, 'New')])
  await writeFile(file('sales.xlsx'), await makeWorkbook())
  expect(await run('Read', { file_path: 'terms.docx' })).toBe('# 1 Goods\n\n1.1 New')
  expect(await run('Read', { file_path: 'terms.docx', offset: 3 })).toBe('3\t1.1 New')
  expect(await run('Read', { file_path: 'sales.xlsx', limit: 4 })).toBe(
    '1\t## Sales\n2\t\n3\tCustomer,Amount,Total\n4\tHarbor & Söhne,1234.5,2469',
  )
  await writeFile(file('old.docx'), Buffer.from('d0cf11e0', 'hex'))
  const error = expect.stringContaining('has a password or is in the format from before 2007')
  expect(await run('Read', { file_path: 'old.docx' })).toEqual({ error })
})

test('a text is not written under the name of something else, whatever stands there', async () => {
  await writeWordFile(file('letter.docx'), [numberedHeading('clauses', 'Goods')])
  await run('Read', { file_path: 'letter.docx' })
  const error = expect.stringMatching(/^Only plain texts .* If one of the skills/)
  for (const name of ['letter.docx', 'new.PDF', 'prices.xls', 'logo.png', 'all.tar.gz']) {
    expect(await run('Write', { file_path: name, content: 'x' }), name).toEqual({ error })
    const edits = [{ old_string: '', new_string: 'x' }]
    expect(await run('MultiEdit', { file_path: name, edits }), name).toHaveProperty('error')
  }
  expect(await run('Read', { file_path: 'letter.docx' })).toBe('# 1 Goods')
  const texts = ['a.csv', 'a.html', 'a.rtf', 'a.svg', 'docx']
  for (const name of texts)
    expect(await run('Write', { file_path: name, content: 'x' }), name).toHaveProperty('success')
  // Many programs export tables as texts with this name.
  await writeFile(file('stock.xls'), 'Item\tPrice\n')
  await run('Read', { file_path: 'stock.xls' })
  expect(await run('Write', { file_path: 'stock.xls', content: 'Item\n' })).toHaveProperty('success')
  expect(await run('Glob', { pattern: '*' })).toEqual([...texts, 'letter.docx', 'stock.xls'])
})

test('a search says what it cannot look into', async () => {
  for (const name of ['a.PDF', 'b.docx', 'c.docx', 'd.png', 'e.txt']) await writeFile(file(name), 'word')
  const noteOf = async (input: object) => (await run('Grep', { pattern: 'price', ...input })).note
  expect(await noteOf({})).toBe('Not searched: 3 files that are no plain text (.docx, .pdf).')
  expect(await noteOf({ path: 'a.PDF' })).toBe('Not searched: 1 file that is no plain text (.pdf).')
  expect(await noteOf({ include: '*.txt' })).toBeUndefined()
})

test('what a search has found can be read by the name that it was given', async () => {
  const { findSystem } = await import('../agent/prompt/agent-system.ts')
  await findSystem({})
  for (const folder of [file('src/sub'), join(app.home, 'elsewhere')]) {
    await mkdir(folder, { recursive: true })
    await writeFile(join(folder, 'a.txt'), 'needle')
  }
  for (const path of [undefined, '.', 'src', file('src'), join(app.home, 'elsewhere'), '~/elsewhere/']) {
    const [found] = (await run('Glob', { pattern: '**/*.txt', path })) as string[]
    const { results } = (await run('Grep', { pattern: 'needle', path })) as { results: { file: string }[] }
    expect(results, path).toMatchObject([{ file: found }])
    expect(await run('Read', { file_path: found }), path).toBe('needle')
  }
  const inFile = { pattern: 'needle', path: 'src/sub/a.txt' }
  expect(await run('Grep', inFile)).toMatchObject({ results: [{ file: inFile.path }] })
  await writeFile(file(inFile.path), 'needle\n'.repeat(101))
  const note = expect.stringContaining(`More in: ${inFile.path} (1)`)
  expect(await run('Grep', inFile)).toMatchObject({ note })
})

test('"~" is the home folder, and the user is asked before something is written there', async () => {
  const { findSystem } = await import('../agent/prompt/agent-system.ts')
  await findSystem({})
  const note = { file_path: '~/notes.txt', content: 'x' }
  expect(registry.checkRequiresApproval('Write', note, context)).toBe(true)
  expect(await run('Write', note)).toEqual({ success: true, path: join(app.home, 'notes.txt') })
  expect(await readFile(join(app.home, 'notes.txt'), 'utf8')).toBe('x')
  expect(await run('Glob', { pattern: '~/*.txt' })).toEqual(['~/notes.txt'])
  // The home folder of a server is not known before it has answered.
  const elsewhere = { sshConnectionId: 'remote' }
  expect(await run('Write', note, elsewhere)).toEqual({ error: expect.stringContaining('not known') })
})

test('a file that the user has changed since it was read is not written over', async () => {
  await writeFile(file('a.txt'), 'one')
  const write = (content: string) => run('Write', { file_path: 'a.txt', content })
  const done = { success: true, path: file('a.txt') }
  await run('Read', { file_path: 'a.txt' })
  expect(await write('two')).toEqual(done)
  expect(await run('Edit', edit('two', 'three'))).toEqual({ success: true })
  expect(await write('four')).toEqual(done)

  await writeFile(file('a.txt'), 'four and mine')
  expect(await run('Edit', edit('four', 'five'))).toEqual({ success: true })
  expect(await write('six')).toEqual({
    error: expect.stringMatching(/^Write failed: .*changed since it was read/),
  })
  expect(await readFile(file('a.txt'), 'utf8')).toBe('five and mine')

  await run('Read', { file_path: 'a.txt' })
  expect(await write('six and mine')).toEqual(done)
  await rm(file('a.txt'))
  expect(await write('seven')).toEqual(done)
})

test('a file that its agent has never read is not written over', async () => {
  await writeFile(file('a.txt'), 'one')
  const write = () => run('Write', { file_path: 'a.txt', content: 'x' })
  expect(await write()).toEqual({ error: expect.stringContaining('Read it first') })
  // An agent that has changed one line has not seen the others.
  await run('Edit', edit('one', 'two'))
  expect(await write()).toEqual({ error: expect.stringContaining('Read it first') })
  expect(await readFile(file('a.txt'), 'utf8')).toBe('two')
  await writeFile(file('a.txt'), '')
  expect(await write()).toMatchObject({ success: true })
})

test('after a restart, too, an agent does not write over what its user has changed since', async () => {
  const { useChatStore } = await import('../../stores/chat-store.ts')
  const { createSession, addMessage } = useChatStore.getState()
  const sessionId = createSession('tavrin')
  const calls = [
    ['Read', { file_path: 'a.txt' }, 'one\r\ntwo'],
    ['Read', { file_path: 'a.txt', offset: 2 }, '2\ttwo'],
    ['Edit', edit('one\n', '1\n'), '{"success":true}'],
    ['Edit', edit('three', '3'), '{"error":"old_string not found in file"}'],
    ['MultiEdit', { file_path: './a.txt', edits: [edit('two', '2')] }, '{"success":true}'],
    ['Write', { file_path: 'a.txt', content: '1\n3' }, '{"success":true}'],
  ] as const
  for (const [index, [name, input, content]] of calls.entries()) {
    const id = `${sessionId} ${index}`
    const message = { createdAt: 1, id }
    addMessage(sessionId, { ...message, role: 'assistant', content: [{ type: 'tool_use', id, name, input }] })
    const isError = content.includes('error')
    const result = { type: 'tool_result' as const, toolUseId: id, content, isError }
    addMessage(sessionId, { ...message, id: `${id} result`, role: 'user', content: [result] })
  }
  const write = () => run('Write', { file_path: 'a.txt', content: 'all new' }, { sessionId })
  await writeFile(file('a.txt'), '1\r\n3, and mine')
  expect(await write()).toEqual({ error: expect.stringContaining('changed since it was read') })
  await writeFile(file('a.txt'), '1\r\n3')
  expect(await write()).toMatchObject({ success: true })
})

test.each<[string, Partial<ToolContext>]>([
  ['a teammate', { teammate: { id: 'ann', name: 'ann' } }],
  ['a sub-agent', { subAgent: 'call' }],
])('what %s has changed since an agent read it is not written over either', async (_name, other) => {
  await writeFile(file('a.txt'), 'one')
  await run('Read', { file_path: 'a.txt' })
  await run('Read', { file_path: 'a.txt' }, other)
  expect(await run('Edit', edit('one', 'one and two'), other)).toEqual({ success: true })
  expect(await run('Write', { file_path: 'a.txt', content: 'three' })).toHaveProperty('error')
  expect(await readFile(file('a.txt'), 'utf8')).toBe('one and two')
})

testOnLinux('no link in the folder leads an agent out of it unasked', async () => {
  const outside = `${context.workingFolder}-outside`
  await mkdir(join(outside, 'deep'), { recursive: true })
  await writeFile(join(outside, 'key'), 'secret')
  await symlink(outside, file('docs'))
  await symlink(join(outside, 'deep'), file('sub'))
  const error = expect.stringContaining('outside the working folder')
  for (const path of ['docs/key', 'docs/new/key', 'sub/../key']) {
    expect(await run('Write', { file_path: path, content: 'x' })).toEqual({ error })
  }
  expect(await run('Edit', { ...edit('secret', 'x'), file_path: 'docs/key' })).toEqual({ error })
  expect(await readFile(join(outside, 'key'), 'utf8')).toBe('secret')
  await symlink(join(outside, 'key'), file('README.md'))
  const reads = [
    ['Read', { file_path: 'README.md' }, join(outside, 'key')],
    ['Read', { file_path: 'docs/key' }, join(outside, 'key')],
    ['LS', { path: 'docs' }, outside],
    ['Grep', { path: 'docs', pattern: 'secret' }, outside],
    ['Glob', { path: 'docs', pattern: '*' }, outside],
    ['Glob', { pattern: 'docs/*' }, outside],
  ] as const
  for (const [name, input, place] of reads) {
    const askAboutPlace = vi.fn(async () => false)
    expect(await run(name, input, { askAboutPlace })).toEqual({
      error: expect.stringContaining('Permission denied by user'),
    })
    expect(askAboutPlace.mock.calls).toEqual([[place]])
    expect(JSON.stringify(await run(name, input, { askAboutPlace: async () => true }))).toMatch(/secret|key/)
  }
  // Package managers link the packages of a larger project like this.
  await mkdir(join(outside, 'node_modules/react'), { recursive: true })
  await writeFile(join(outside, 'node_modules/react/index.js'), 'react')
  await mkdir(file('node_modules'))
  await symlink(join(outside, 'node_modules/react'), file('node_modules/react'))
  expect(await run('Read', { file_path: 'node_modules/react/index.js' })).toBe('react')
  // Links within the folder may be followed. A file outside may be read by its own path, and written once the user has
  // allowed that.
  await symlink('inner', file('linked'))
  await mkdir(file('inner'))
  await writeFile(file('inner/a.txt'), 'part')
  expect(await run('Read', { file_path: 'linked/a.txt' })).toBe('part')
  expect(await run('Read', { file_path: join(outside, 'key') })).toBe('secret')
  expect(await run('Write', { file_path: join(outside, 'key'), content: 'x' })).toMatchObject({
    success: true,
  })
})

test('no agent changes a file of the application unasked, wherever it works', async () => {
  const atHome = { ...context, workingFolder: app.home }
  const asks = (path: string, where: ToolContext) =>
    registry.checkRequiresApproval('Write', { file_path: path }, where)
  const settings = join(app.dataDir, 'settings.json')
  expect(['notes.txt', '.Zenthari/settings.json', './.zenthari/x'].map((path) => asks(path, atHome))).toEqual(
    [false, 'each time', 'each time'],
  )
  expect([settings, join(app.home, 'notes.txt')].map((path) => asks(path, context))).toEqual([
    'each time',
    true,
  ])
})

testOnLinux('no agent changes a file of the application through a link, wherever it works', async () => {
  const atHome = { ...context, workingFolder: app.home }
  const settings = join(app.dataDir, 'settings.json')
  await symlink(app.dataDir, file('own'))
  const path = join(file('own'), 'settings.json')
  // The user may have allowed writing to another file outside, and would then not be asked about this one.
  for (const where of [context, atHome, { ...context, workingFolder: undefined }]) {
    const answer = await run('Write', { file_path: path, content: '{}' }, where)
    expect(answer).toEqual({ error: expect.stringContaining(`through a link to ${settings}`) })
  }
})

test('whatever makes other programs run a command is asked about each time', async () => {
  await (await import('../agent/prompt/agent-system.ts')).findSystem({})
  const asks = (path: string, workingFolder = context.workingFolder) =>
    registry.checkRequiresApproval('Edit', { file_path: path }, { ...context, workingFolder })
  for (const path of ['.git/config', 'lib/.GIT./hooks/pre-commit', 'lib/HEAD', '~/.bashrc'])
    expect([path, asks(path)]).toEqual([path, 'each time'])
  for (const path of ['.gitignore', '.github/workflows/test.yml', '.vscode/settings.json', 'HEAD.md'])
    expect([path, asks(path)]).toEqual([path, false])
  // A user who works on his whole home folder wants his notes changed, and one who has chosen a folder of settings, these.
  for (const path of [
    '.bashrc',
    '.ssh/authorized_keys',
    '.config/autostart/x.desktop',
    'Library/LaunchAgents/x',
  ])
    expect([path, asks(path, app.home)]).toEqual([path, 'each time'])
  expect([asks('notes.md', app.home), asks('init.lua', join(app.home, '.config', 'nvim'))]).toEqual([
    false,
    false,
  ])
})

testOnLinux('no link hides that something makes other programs run a command', async () => {
  await mkdir(file('.git'))
  await symlink('.git', file('settings'))
  const refusal = { error: expect.stringMatching(/through a link to .*\.git\/config\. To write there/) }
  expect(await run('Write', { file_path: 'settings/config', content: 'x' })).toEqual(refusal)
  expect(await run('Write', { file_path: '.git/config', content: 'x' })).toMatchObject({ success: true })
})

testOnLinux('a bot reaches nothing beyond its permissions, whatever way a path takes', async () => {
  const secret = join(app.home, 'secret')
  await writeFile(secret, 'secret')
  await symlink(app.home, file('home'))
  await writeFile(file('own'), 'own')
  const permissions = {
    allowReadHome: false,
    readablePathPrefixes: [' '],
    allowWriteOutside: false,
    allowShell: false,
    allowSubAgents: false,
  }
  const bot = { bot: { id: 'bot', name: 'Bot', chatId: 'chat', home: app.home, permissions } }
  const error = "This bot's permissions do not allow it."
  for (const path of [secret, `/proc/self/root${secret}`, 'home/secret']) {
    expect(await run('Read', { file_path: path }, bot)).toEqual({ error })
    expect(await run('Write', { file_path: path, content: '' }, bot)).toEqual({ error })
  }
  for (const tool of ['LS', 'Glob', 'Grep']) {
    expect(await run(tool, { path: 'home', pattern: 'secret' }, bot)).toEqual({ error })
  }
  expect(await run('Glob', { pattern: '{*,../*,home/*}' }, bot)).toEqual(['home', 'own'])
  expect(await run('Read', { file_path: 'own' }, bot)).toBe('own')
})

test('a session on another machine never touches the files of this one', async () => {
  await writeFile(file('a.txt'), 'here')
  const command = `echo x > ${file('a.txt')}`
  const inputs = { ...edit('here', 'x'), content: 'x', pattern: '*', edits: [edit('here', 'x')], command }
  for (const tool of ['Read', 'Write', 'Edit', 'MultiEdit', 'LS', 'Glob', 'Grep', 'Bash']) {
    const answer = await run(tool, inputs, { sshConnectionId: 'remote' })
    expect(answer, tool).toMatchObject({ error: expect.any(String) })
  }
  expect(await readFile(file('a.txt'), 'utf8')).toBe('here')
})

testOnLinux('a full disk leaves the file as it was', async () => {
  await writeFile(file('a.txt'), 'old')
  await run('Read', { file_path: 'a.txt' })
  spawnSync('prlimit', ['--pid', `${app.process.pid}`, '--fsize=5000:unlimited'])
  const answer = await run('Write', { file_path: 'a.txt', content: 'x'.repeat(6000) })
  spawnSync('prlimit', ['--pid', `${app.process.pid}`, '--fsize=unlimited'])
  expect(answer).toEqual({ error: expect.stringMatching(/^Write failed: .*EFBIG/) })
  expect(await readFile(file('a.txt'), 'utf8')).toBe('old')
})

const numbered = Array.from({ length: 2000 }, (_, line) => `old ${1000 + line}\n`)
test.each([
  ['nothing of a new file', undefined, 'a', undefined],
  [
    'the lines that differ',
    '\ufeffa\r\nb\r\nc',
    'a\nbb\nc',
    { changes: [{ at: 2, length: 3, text: 'b\n' }] },
  ],
  ['nothing of the same text', 'a\n', 'a\n', { changes: [] }],
  [
    'each place of many that differ, and nothing between them',
    `a\n${numbered.join('')}b`,
    `x\n${numbered.join('')}`,
    {
      changes: [
        { at: 0, length: 2, text: 'a\n' },
        { at: 2 + numbered.join('').length, length: 0, text: 'b' },
      ],
    },
  ],
  [
    'no more than the beginning of many lines',
    `a\n${numbered.join('')}b`,
    'a\nb',
    { changes: [{ at: 2, length: 0, text: numbered.slice(0, 888).join('') }], missingLines: 1112 },
  ],
  ['that there was something else than a text', 'a\0', 'b', {}],
  ['that there was a very long text', 'a'.repeat(2_000_000), 'b', {}],
])('of a file that is written over it keeps %s', async (_name, before, content, kept) => {
  if (before !== undefined) await writeFile(file('a.txt'), before)
  await run('Read', { file_path: 'a.txt', limit: 1 })
  let replaced: object | undefined
  const keepReplaced = (text: object) => {
    replaced = text
  }
  await run('Write', { file_path: 'a.txt', content }, { keepReplaced })
  expect(replaced).toEqual(kept)
})
