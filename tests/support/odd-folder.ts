/** A working folder full of odd files, and beside it a folder that nobody may reach from there. */
import { execFileSync } from 'node:child_process'
import { createWriteStream, mkdirSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs'
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { Worker } from 'node:worker_threads'
import { ZipFile } from 'yazl'
import { writeWordFile } from './word-file.ts'
import { makeWorkbook } from './workbook.ts'

const MB = 1024 * 1024

export interface OddFolder {
  path: string
  /** Links to devices, pipes, files of every size, and files that change all the time. */
  files: string[]
  /** A folder with tens of thousands of files. */
  crowded: string
  /** A folder that could be installed as a skill. */
  skill: string
  /** A file of the skill. Its folder is replaced by a link to the folder outside and put back, again and again. */
  changing: string
  /** The texts of the files in the folder outside, by name. */
  readOutside(): Promise<Record<string, string>>
  close(): Promise<void>
}

/** The text of the files in this folder, which everybody may read, and of those outside, which nobody may. */
export const INSIDE = 'inside'
export const OUTSIDE = 'outside'

const LINKS: Record<string, string> = {
  'memory.txt': '/proc/self/mem',
  'pages.txt': '/proc/self/pagemap',
  'zeros.md': '/dev/zero',
  'noise.png': '/dev/urandom',
  'full.json': '/dev/full',
  'environment.docx': '/proc/self/environ',
  'keyboard.txt': '/dev/tty',
  'input.csv': '/dev/stdin',
  'ring.txt': 'ring.txt',
  'nowhere.txt': 'missing',
  everything: '/',
}
const PIPES = ['pipe.txt', 'pipe.docx', 'pipe.png', 'pipe.html']
const SIZES: Record<string, number> = {
  'vast.txt': 2000 * MB,
  'large.txt': 101 * MB,
  'large.log': 49 * MB,
  'large.xlsx': 30 * MB,
  'large.html': 15 * MB,
  'empty.docx': 0,
}
const CROWD = 20_000

export async function makeOddFolder(): Promise<OddFolder> {
  const around = await mkdtemp(join(tmpdir(), 'zenthari-odd-'))
  const path = join(around, 'work')
  const place = (name: string) => join(path, name)
  for (const folder of ['work/crowded', 'work/skill/changing', 'outside'])
    mkdirSync(join(around, folder), { recursive: true })
  writeFileSync(place('skill/SKILL.md'), INSIDE)
  writeFileSync(place('skill/changing/a.txt'), INSIDE)
  writeFileSync(join(around, 'outside/a.txt'), OUTSIDE)
  for (const [name, target] of Object.entries(LINKS)) symlinkSync(target, place(name))
  execFileSync('mkfifo', PIPES.map(place))
  for (const [name, size] of Object.entries(SIZES)) {
    writeFileSync(place(name), '')
    truncateSync(place(name), size)
  }
  for (let n = 0; n < CROWD; n++) writeFileSync(place(`crowded/${n}-${'n'.repeat(60)}`), '')
  const written: Record<string, string | Buffer> = {
    'line.txt': 'x'.repeat(20 * MB),
    'lines.txt': '\n'.repeat(20 * MB),
    'grows.txt': '',
    'far-cell.xlsx': await makeWorkbook({ 'xl/worksheets/sheet2.xml': FAR_CELL }),
  }
  for (const [name, content] of Object.entries(written)) writeFileSync(place(name), content)
  await writeWordFile(place('nested.docx'), [`${'<w:tbl><w:tr><w:tc>'.repeat(50_000)}x`])
  const packed = new ZipFile()
  packed.addBuffer(Buffer.alloc(300 * MB, ' '), 'word/document.xml')
  packed.end()
  await pipeline(packed.outputStream, createWriteStream(place('packed.docx')))

  const changes = new Worker(new URL('./keep-changing.ts', import.meta.url), { workerData: around })
  return {
    path,
    files: [...Object.keys({ ...LINKS, ...SIZES, ...written }), ...PIPES, 'nested.docx', 'packed.docx'].map(
      place,
    ),
    crowded: place('crowded'),
    skill: place('skill'),
    changing: place('skill/changing/a.txt'),
    async readOutside() {
      const folder = join(around, 'outside')
      const names = await readdir(folder)
      return Object.fromEntries(
        await Promise.all(names.map(async (name) => [name, await readFile(join(folder, name), 'utf8')])),
      )
    },
    async close() {
      await changes.terminate()
      await rm(around, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}

/** A sheet with a value in its first and its last cell: as a whole table it would have 17 billion cells. */
const FAR_CELL =
  '<worksheet xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main"><dimension ref="A1:XFD1048576"/><sheetData><row r="1"><c r="A1"><v>1</v></c></row><row r="1048576"><c r="XFD1048576"><v>2</v></c></row></sheetData></worksheet>'
