/** What every script here shares: its arguments, errors in a sentence, and files that nothing replaces unasked. */
import { existsSync, readdirSync } from 'node:fs'
import { mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { basename, dirname, extname, join, resolve } from 'node:path'
import { parseArgs } from 'node:util'
import { isChinese } from './old-chinese.mjs'

/** A sentence for the agent: what is wrong, and what to do now. */
export class Refusal extends Error {}

/**
 * Every script also takes `--replace`, which allows it to write over an existing file. `options` are those of parseArgs;
 * `names` are the arguments without a dash that must be there, and `most` says how many there can be.
 */
export async function run(usage, { names = [], most = names.length, options = {} }, work) {
  // Scripts call `run` above their constants, which are only defined after this pause.
  await undefined
  // `head` and the like stop reading once they have what they want. That is no error, and the work goes on. Windows reports
  // it as EOF.
  process.stdout.on('error', (error) => {
    if (error.code !== 'EPIPE' && error.code !== 'EOF') throw error
  })
  try {
    const { values, positionals } = parse(usage, options)
    if (values.help) return console.log(usage)
    const missing = names.slice(positionals.length)
    if (missing.length) throw new Refusal(`${missing.join(' and ')} is missing.\n${usage}`)
    // Too many names are refused: somebody who names thirty files would think that all were done, and not only the first.
    const others = positionals.slice(most)
    if (others.length) {
      throw new Refusal(
        `Nothing was done, since too much was named: "${others[0]}"${others.length > 1 ? ` and ${others.length - 1} more` : ''}. Run this once for each file, and put paths with blanks in quotes.\n${usage}`,
      )
    }
    await work(values, positionals.map(asStored))
  } catch (error) {
    console.error(`Error: ${explain(error)}`)
    process.exitCode = 1
  }
}

/**
 * A name with an "ü" may be stored with the "u" and its points as two signs, as Macs write it, and nobody types it so. A
 * path that exists in neither form is answered as it was given.
 */
export function asStored(path) {
  if (existsSync(path) || path.normalize('NFD') === path.normalize('NFC')) return path
  const [folder, name] = [asStored(dirname(path)), basename(path)]
  try {
    const found = readdirSync(folder).find((each) => each.normalize() === name.normalize())
    return found === undefined ? path : join(folder, found)
  } catch {
    return path
  }
}

function parse(usage, options) {
  const all = { ...options, replace: { type: 'boolean' }, help: { type: 'boolean' } }
  try {
    return parseArgs({ options: all, allowPositionals: true })
  } catch (error) {
    throw new Refusal(`${error.message}\n${usage}`)
  }
}

function explain(error) {
  if (error instanceof Refusal) return error.message
  const path = error.path ?? error.dest
  switch (error.code) {
    case 'ENOENT':
      return `There is no file ${path}. Look for its exact name and give the whole path in quotes.`
    case 'EISDIR':
      return `${path ?? 'What you named'} is a folder. Name a file.`
    case 'EACCES':
    case 'EPERM':
    case 'EBUSY':
      return `${path} cannot be opened or written. It may be open in another program: ask the user to close it there, or write to another name.`
    case 'ENOSPC':
      return 'The disk is full. Nothing was changed; tell the user.'
    default:
      return error.stack ?? String(error)
  }
}

export function needOutput(out, example) {
  if (!out) throw new Refusal(`Say where the result goes, for example --out "${example}".`)
  const [ending, wanted] = [out, example].map((name) => extname(name).toLowerCase())
  // An office program refuses a file with another ending. Pictures may have any: they are made in the format that it names.
  if (/^\.(?:xlsx|docx|pptx|pdf)$/.test(wanted) && ending !== wanted)
    throw new Refusal(`This makes a file that ends in ${wanted}, and no "${ending || out}". Name it so.`)
  return resolve(out)
}

/** Refuses to write over an existing file. Called before the work begins, so that none is done in vain. */
export function refuseToReplace(path, isAllowed) {
  if (!isAllowed && existsSync(path)) {
    throw new Refusal(
      `${path} exists already. Choose another name, or add --replace if the user wants the old file gone.`,
    )
  }
}

/**
 * Names a file for the time of the work, beside `path`. The name is cut, since systems take 255 bytes and a Chinese letter
 * has three.
 */
export const besides = (path, ending) =>
  join(dirname(path), `${basename(path).slice(0, 60)}.${process.pid}${ending}`)

/** The file is written whole or not at all: beside its place first, and then renamed. */
export async function writeResult(path, content, isAllowed) {
  refuseToReplace(path, isAllowed)
  await mkdir(dirname(path), { recursive: true })
  const draft = besides(path, '.part')
  try {
    await writeFile(draft, content)
    await rename(draft, path)
  } finally {
    await rm(draft, { force: true })
  }
}

export async function readJson(path) {
  const text = await readText(path)
  try {
    return JSON.parse(text)
  } catch (error) {
    throw new Refusal(
      `${path} is not valid JSON: ${error.message}. Mend it there and run the same command again.`,
    )
  }
}

export const readText = async (path) => decodeText(await readFile(path))

/** Decodes a text file, which may also be in UTF-16 or in the old encodings of Windows. */
export function decodeText(bytes) {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return new TextDecoder('utf-16le').decode(bytes)
  if (bytes[0] === 0xfe && bytes[1] === 0xff) return new TextDecoder('utf-16be').decode(bytes)
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return new TextDecoder(isChinese(bytes) ? 'gb18030' : 'windows-1252').decode(bytes)
  }
}
