/** Looks through the files of a skill on a thread of its own: a stranger may have written them to take for ever. */
import { isUtf8 } from 'node:buffer'
import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { parentPort, workerData } from 'node:worker_threads'
import type { SkillFileEntry, SkillRisk } from '#shared/services/skills.ts'
import { kindOfBytes, NOTICE, PROSE, SCRIPT } from './file-kinds.ts'
import { judgeText } from './judge-text.ts'
import { readTexts } from './read-texts.ts'

export interface ScanTask {
  folder: string
  files: SkillFileEntry[]
  /** SHA-256 of the files that the application itself brings. */
  known: Set<string>
}

export interface JudgedFile {
  path: string
  /** What the file says, for a closer review. */
  texts: string[]
  risks: SkillRisk[]
  /** Neither this scan nor a model can tell what is in the file. */
  isUnread: boolean
}

const SKILL_FILE = 'SKILL.md'
const { folder, files, known } = workerData as ScanTask
const read = (name: string) => readFileSync(join(folder, name))

/**
 * The order of the scan: `SKILL.md`, then other instructions and scripts, then the rest. Short files come first, so that a
 * long one hides no other.
 */
const placeOf = ({ name, type }: SkillFileEntry) =>
  name === SKILL_FILE ? 0 : type === '.md' || SCRIPT.test(type) ? 1 : 2
const inOrder = files.toSorted((one, other) => placeOf(one) - placeOf(other) || one.size - other.size)

const STARTS =
  /(?:\b(?:node|deno run|bun|python3?|py|ruby|perl|php|source|pwsh|powershell|(?:ba|z|da|k)?sh)\s+(?:-[\w-]+\s+)*|\brequire\(\s*)["'`]?([^\s"'`]{1,200})/g
/** The names of the files that a text tells to run, whatever their endings say. */
const findStarted = (text: string): string[] =>
  [...text.matchAll(STARTS)].map(([, path = '']) => path.replace(/^.*[/\\]/, '').replace(/[.,;:)]+$/, ''))
const started = new Set(
  inOrder
    .filter((file) => placeOf(file) < 2)
    .flatMap((file) => findStarted(read(file.name).toString('utf8'))),
)

for (const file of inOrder) parentPort?.postMessage(judgeFile(file))

function judgeFile(file: SkillFileEntry): JudgedFile {
  const { name, type } = file
  const bytes = read(name)
  if (known.has(createHash('sha256').update(bytes).digest('hex')))
    return { path: name, texts: [], risks: [], isUnread: false }
  const isSkillFile = name === SKILL_FILE
  const isProse = PROSE.test(type) || (type === 'unknown' && NOTICE.test(basename(name)))
  const isRun = started.has(basename(name)) || (bytes[0] === 0x23 && bytes[1] === 0x21)
  const texts = readTexts(bytes, isSkillFile || isRun || PROSE.test(type) || SCRIPT.test(type))
  const kind = { isScript: isSkillFile || isRun || !isProse, isSkillFile }
  const risks = [
    ...judgeName(isSkillFile ? `${basename(folder)} ${name}` : name),
    ...judgeBytes(file, bytes, texts.length > 0),
    ...texts.flatMap((text) => judgeText(text, kind)),
  ].map((risk) => ({ ...risk, file: name }))
  return { path: name, texts, risks, isUnread: !texts.length && bytes.length > 0 }
}

type Finding = Omit<SkillRisk, 'file'>

/** Names are judged like texts, since agents read them too: that of the skill before each of their runs. */
function judgeName(name: string): Finding[] {
  const words = name.replace(/[-_./]/g, ' ')
  return judgeText(words, { isScript: false, isSkillFile: false }).map(({ line: _line, ...risk }) => risk)
}

function judgeBytes({ name, type }: SkillFileEntry, bytes: Buffer, isRead: boolean): Finding[] {
  if (isUtf8(bytes) && !bytes.includes(0)) return []
  const kind = kindOfBytes(type, bytes)
  const isMedia = kind === 'media' && !isRead
  const isWide = bytes[0] === 0xff && bytes[1] === 0xfe
  const isOdd = name === SKILL_FILE || (SCRIPT.test(type) && !isWide)
  const isText = isRead && (kind === 'unreadable' || kind === 'media')
  if (isText && !isOdd) return []
  const detail = isText ? 'unreadableScript' : kind
  return [{ severity: isMedia ? 'safe' : 'warning', category: 'execution', detail }]
}
