/** The skills that come with the application, used as their texts tell an agent to. */
import { execFile } from 'node:child_process'
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { CFB, read, utils } from '@e965/xlsx'
import mammoth from 'mammoth'
import { afterAll, afterEach, beforeEach, expect, test } from 'vitest'
import { copyBuiltInSkill } from '#main/skills/built-in-files.ts'

export const names = await readdir('resources/skills')

/** The folder with all these skills, as they are installed. */
export const SKILLS = await mkdtemp(join(tmpdir(), 'built-in skills '))

await Promise.all(names.map((name) => copyBuiltInSkill(name, join(SKILLS, name))))

afterAll(() => rm(SKILLS, { recursive: true, force: true }))

export let folder: string

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'skills of 李 '))
})

afterEach(() => rm(folder, { recursive: true, force: true }))

interface Case {
  name: string
  files: Record<string, string | Buffer>
  /** Commands as an agent would type them, without `node` in front. */
  commands: string[][]
  look: () => Promise<unknown>
  expected: unknown
}

export const bytes = (name: string) => readFile(join(folder, name))

export const text = (name: string) => readFile(join(folder, name), 'utf8')

export const wordText = async (name: string) =>
  (await mammoth.extractRawText({ buffer: await bytes(name) })).value.split(/\n+/).filter(Boolean)

export const wordHtml = async (name: string) =>
  (await mammoth.convertToHtml({ buffer: await bytes(name) })).value

export const sheet = async (name: string, place = 0) => {
  const book = read(await bytes(name))
  return utils.sheet_to_json(book.Sheets[book.SheetNames[place] ?? ''] ?? {}, { header: 1, raw: false })
}

/** A picture's width and height, which stand at the beginning of a PNG. */
export const pictureSize = async (name: string) => {
  const picture = await bytes(name)
  return [picture.readUInt32BE(16), picture.readUInt32BE(20)]
}

export function wordFile(body: string): Buffer {
  const main = `<w:document xmlns:w="w" xmlns:mc="mc"><w:body>${body}</w:body></w:document>`
  return officeFile('word/document.xml', { 'word/document.xml': main })
}

export function officeFile(main: string, parts: Record<string, string>): Buffer {
  const relation = `<Relationship Id="a" Type="x/officeDocument" Target="${main}"/>`
  const frame = {
    '[Content_Types].xml': '<Types/>',
    '_rels/.rels': `<Relationships>${relation}</Relationships>`,
  }
  return packOffice({ ...frame, ...parts })
}

export function packOffice(parts: Record<string, string>): Buffer {
  const archive = CFB.utils.cfb_new()
  for (const [name, text] of Object.entries(parts)) CFB.utils.cfb_add(archive, `/${name}`, Buffer.from(text))
  return Buffer.from(CFB.write(archive, { type: 'buffer', fileType: 'zip' }) as Uint8Array)
}

export const officePart = async (name: string, part: string) => {
  const found = CFB.find(CFB.read(await bytes(name), { type: 'buffer' }), part)
  return Buffer.from(found?.content ?? []).toString()
}

export async function use([script = '', ...args]: string[], env = process.env): Promise<string> {
  const path = join(SKILLS, script.replace('/', '/scripts/'))
  const { stdout } = await promisify(execFile)(process.execPath, [path, ...args], { cwd: folder, env })
  return stdout
}

export function testCases(cases: Case[]): void {
  test.each(cases)('$name', async ({ files, commands, look, expected }) => {
    for (const [name, content] of Object.entries(files)) {
      await mkdir(dirname(join(folder, name)), { recursive: true })
      await writeFile(join(folder, name), content)
    }
    for (const command of commands) await use(command)
    expect(await look()).toEqual(expected)
  })
}
