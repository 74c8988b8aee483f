/** Says what lies in a folder: kinds, ages, sizes, and what is there twice. */
import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { lstat, readdir, stat } from 'node:fs/promises'
import { extname, join, relative, resolve } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { Refusal, run, writeResult } from './shared/command-line.mjs'

const USAGE = `Usage: node survey.mjs FOLDER
  [--out FILES.csv]   a list of all files
  [--duplicates]      also looks for files with the same content`

/** Names that mark a folder as a project, which must not be taken apart. */
const WHOLES = [
  '.git',
  'package.json',
  'node_modules',
  '.sln',
  'Cargo.toml',
  'pyproject.toml',
  'pom.xml',
  '.venv',
]
/**
 * Limits only the table on the screen; the totals, the kinds and the file of --out cover all files
 * found.
 */
const SHOWN = 150

run(
  USAGE,
  { names: ['FOLDER'], options: { out: { type: 'string' }, duplicates: { type: 'boolean' } } },
  async (options, [place]) => {
    const folder = resolve(place)
    if (!(await stat(folder)).isDirectory()) throw new Refusal(`${folder} is no folder.`)
    // Fails at once if the folder itself can't be read. Without this, `list` would catch a refused
    // permission, note the folder in `closed` under an empty name and report 0 files.
    await readdir(folder)
    // `list` fills both of these while it walks, so they are complete only once it has returned.
    const wholes = []
    const closed = []
    const files = await list(folder, folder, wholes, closed)
    const size = files.reduce((sum, file) => sum + file.size, 0)
    console.log(`${files.length} files, ${show(size)}, in ${folder}\n`)
    printKinds(files)
    if (wholes.length)
      console.log(
        `\nLeft out, because they are projects or programs that must stay together:\n${wholes.map((each) => `- ${each}`).join('\n')}`,
      )
    if (closed.length)
      console.log(
        `\nLeft out, because you may not open them:\n${closed.map((each) => `- ${each}`).join('\n')}`,
      )
    if (options.out) {
      // Names stand in quotes because they may hold commas; a quote within one is doubled, so `a
      // "b".txt` becomes `"a ""b"".txt"`.
      const rows = files.map(({ name, size, changed }) =>
        [`"${name.replaceAll('"', '""')}"`, size, changed].join(','),
      )
      await writeResult(
        resolve(options.out),
        `\uFEFFfile,bytes,changed\r\n${rows.join('\r\n')}\r\n`,
        options.replace,
      )
      console.log(`\nWritten: ${resolve(options.out)}`)
    } else {
      console.log('\n| File | Size | Changed |\n| --- | --- | --- |')
      for (const { name, size, changed } of files.slice(0, SHOWN))
        console.log(`| ${name} | ${show(size)} | ${changed} |`)
      if (files.length > SHOWN) console.log(`\n${files.length - SHOWN} more: ask for all of them with --out.`)
    }
    if (options.duplicates) await printDuplicates(folder, files)
  },
)

/** Files and folders that a system keeps on each disk. */
const OF_SYSTEM =
  /^(?:desktop\.ini|thumbs\.db|ehthumbs\.db|lost\+found|\$recycle\.bin|system volume information)$/i

/**
 * Walks depth first and returns the files with names relative to `top`, while folders left out go
 * into the two shared arrays. Only a refused permission is survived: any other error ends the
 * whole survey.
 */
async function list(top, folder, wholes, closed) {
  const entries = await readdir(folder).catch((error) => {
    if (!['EACCES', 'EPERM'].includes(error.code)) throw error
    closed.push(relative(top, folder))
    return []
  })
  // The marks are sought among all entries, before hidden names are skipped below, or `.git` and
  // `.venv` would never be found. The top folder is exempt, so a project that is named directly is
  // still listed. `.sln` counts as an ending, the other marks as whole names.
  if (
    folder !== top &&
    entries.some((name) => WHOLES.some((mark) => name === mark || (mark === '.sln' && name.endsWith(mark))))
  ) {
    wholes.push(relative(top, folder))
    return []
  }
  const files = []
  // Numbers in names sort by value: `2.pdf` comes before `10.pdf`.
  for (const name of entries.toSorted((one, other) => one.localeCompare(other, 'en', { numeric: true }))) {
    const path = join(folder, name)
    // Hidden files belong to programs; links lead elsewhere.
    if (name.startsWith('.') || OF_SYSTEM.test(name)) continue
    // The types that `readdir` can tell are no use here: each file that OneDrive keeps would be a link.
    const found = await lstat(path)
    // These folders are programs or libraries that macOS shows as a single item, so they are noted
    // but not entered. Below, files are added one by one, since spreading a very long array into
    // `push` can overflow the stack.
    if (found.isDirectory() && /\.(?:app|photoslibrary|bundle)$/i.test(name)) wholes.push(relative(top, path))
    else if (found.isDirectory()) for (const file of await list(top, path, wholes, closed)) files.push(file)
    else if (found.isFile())
      files.push({
        name: relative(top, path).replaceAll('\\', '/'),
        size: found.size,
        changed: found.mtime.toISOString().slice(0, 10),
      })
  }
  return files
}

function printKinds(files) {
  const kinds = Map.groupBy(files, ({ name }) => extname(name).toLowerCase() || '(none)')
  const rows = [...kinds].map(([kind, own]) => {
    // Dates are ISO text, so sorting them as text gives the order in time. The set merges equal
    // ends: 2021 and 2024 give "2021 to 2024", but 2024 alone gives "2024".
    const years = own.map(({ changed }) => changed.slice(0, 4)).toSorted()
    return {
      kind,
      count: own.length,
      size: own.reduce((sum, file) => sum + file.size, 0),
      years: [...new Set([years[0], years.at(-1)])].join(' to '),
    }
  })
  console.log('| Ending | Files | Size | Changed |\n| --- | --- | --- | --- |')
  for (const { kind, count, size, years } of rows
    .toSorted((one, other) => other.count - one.count)
    .slice(0, 40)) {
    console.log(`| ${kind} | ${count} | ${show(size)} | ${years} |`)
  }
}

/**
 * Files of different sizes can't be alike, so only those that share a size are read and hashed.
 * Empty files are left out, as they would all count as the same.
 */
async function printDuplicates(folder, files) {
  const alike = [
    ...Map.groupBy(
      files.filter(({ size }) => size > 0),
      ({ size }) => size,
    ).values(),
  ].filter((own) => own.length > 1)
  const found = new Map()
  for (const { name } of alike.flat()) {
    const hash = createHash('sha256')
    // Streaming keeps large files out of memory.
    await pipeline(createReadStream(join(folder, name)), hash)
    const key = hash.digest('hex')
    found.set(key, [...(found.get(key) ?? []), name])
  }
  const groups = [...found.values()].filter((names) => names.length > 1)
  console.log(groups.length ? '\nThe same content:' : '\nNo two files have the same content.')
  for (const names of groups) console.log(`- ${names.join(' = ')}`)
}

/**
 * Counts in thousands, not 1024s. Kilobytes are rounded up, so a file of 1 byte shows as 1 kB;
 * 1,500,000 bytes show as 1.5 MB.
 */
function show(bytes) {
  if (bytes < 1e6) return `${Math.ceil(bytes / 1e3)} kB`
  return bytes < 1e9 ? `${(bytes / 1e6).toFixed(1)} MB` : `${(bytes / 1e9).toFixed(2)} GB`
}
