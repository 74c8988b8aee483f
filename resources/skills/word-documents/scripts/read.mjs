/** Shows what a Word document says, as Markdown. */
import { mkdir, writeFile } from 'node:fs/promises'
import { basename, join, resolve } from 'node:path'
import { run, writeResult } from './shared/command-line.mjs'
import { openOffice } from './shared/office-file.mjs'
import { readWord } from './shared/word-reader.mjs'

const USAGE = `Usage: node read.mjs FILE.docx
  [--out TEXT.md]      into a file instead of here; read long documents this way
  [--pictures FOLDER]  its pictures as files in this folder
  [--changes]          marks tracked changes as {+added+} and {-deleted-}; otherwise as if all were accepted`

run(
  USAGE,
  {
    names: ['FILE.docx'],
    options: { out: { type: 'string' }, pictures: { type: 'string' }, changes: { type: 'boolean' } },
  },
  async (options, [path]) => {
    const office = await openOffice(path, 'docx')
    const text = `${readWord(office, { showsChanges: options.changes, pictures: options.pictures })}\n`
    if (options.pictures) await savePictures(office, resolve(options.pictures))
    // Without --out the Markdown itself goes to standard output. That is why savePictures reports
    // through console.error: its messages would otherwise end up in the text when the output is
    // piped into a file or another program.
    if (!options.out) return process.stdout.write(text)
    const out = resolve(options.out)
    await writeResult(out, text, options.replace)
    console.log(`Written: ${out} (${text.split('\n').length} lines)`)
  },
)

/**
 * Copies the entries below word/media/ byte by byte into one flat folder, which is made if it is
 * missing. Only the last part of each name is kept, so word/media/image1.png becomes image1.png.
 */
async function savePictures(office, folder) {
  await mkdir(folder, { recursive: true })
  const names = office.names().filter((name) => name.startsWith('word/media/'))
  for (const name of names) {
    const target = join(folder, basename(name))
    // The flag wx makes the write fail where a file exists, so nothing is overwritten. Only that
    // failure is turned into a message; others, such as a full disk, end the run.
    await writeFile(target, office.read(name), { flag: 'wx' }).catch((error) => {
      if (error.code !== 'EEXIST') throw error
      console.error(`${target} was there already and stays as it is.`)
    })
  }
  console.error(`${names.length} pictures are in ${folder}`)
}
