/** Looks through what was put aside: which files there are, what in them is risky, and what the agent would read. */
import { isUtf8 } from 'node:buffer'
import { readFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import type { SkillFile, SkillRisk, SkillScanResult } from '#shared/services/skills.ts'
import { describeSkill } from './describe.ts'
import { failure } from './failure.ts'
import { listFiles, takeFingerprint, toEntry } from './files.ts'
import { findSkill, SKILL_FILE } from './folders.ts'
import { judgeText } from './judge-text.ts'
import { findAside } from './put-aside.ts'
import { readTexts } from './read-texts.ts'

/** Texts and data, of which only the commands are looked at. Whatever has another ending may be run. */
const PROSE =
  /^\.(?:md|mdx|markdown|txt|rst|adoc|tex|bib|csv|tsv|jsonl?|json5|ya?ml|toml|ini|cfg|conf|xml|xsd|xslt?|svg|html?|s?css|less|srt|vtt|po|log|diff|patch|eml|ics|geojson)$/
const NOTICE = /^(?:licen[cs]e|notice|authors|copying)/i
const SCRIPT =
  /^\.(?:py|pyw|[cm]?[jt]sx?|sh|bash|zsh|fish|command|ps1|psm1|bat|cmd|vbs|wsf|rb|pl|php|lua|awk|applescript|scpt|r|jl)$/
const PROGRAM = /^\.(?:exe|com|scr|msi|dll|so|dylib|node|jar|class|pyc|wasm|app|deb|rpm|appimage)$/
const ARCHIVE = /^\.(?:zip|tar|gz|tgz|bz2|xz|7z|rar|whl)$/
/** ELF, Windows, and the two forms of macOS. */
const PROGRAM_BEGINS = ['7f454c46', '4d5a', 'cffaedfe', 'cafebabe']

export async function scan(folder: string, signal: AbortSignal): Promise<SkillScanResult> {
  const kept = findAside(folder)
  if (!kept) throw new Error('This folder was not put aside.')
  const name = basename(folder)
  const files = await listFiles(folder)
  if (!files.some((file) => file.name === SKILL_FILE))
    throw failure(
      'NO_SKILL_FILE',
      `The ${SKILL_FILE} of "${name}" is no file, or a link that leads elsewhere.`,
    )
  const fingerprint = await takeFingerprint(folder)
  const skillMdContent = await readFile(join(folder, SKILL_FILE), 'utf8')
  const texts: SkillFile[] = []
  // Agents read the names, too, that of the skill before each of their runs.
  const found = await judgeNames([name, ...files.map((file) => file.name)], signal)
  // First what the agent reads first.
  const inOrder = files.toSorted(
    (one, other) => Number(other.name === SKILL_FILE) - Number(one.name === SKILL_FILE),
  )
  const started = new Set<string>()
  for (const { name, type } of inOrder)
    if (type === '.md' || SCRIPT.test(type))
      for (const path of findStarted(await readFile(join(folder, name), 'utf8'))) started.add(path)
  for (const file of inOrder) {
    signal.throwIfAborted()
    const isStarted = started.has(basename(file.name))
    const judged = await judgeFile(file, isStarted, await readFile(join(folder, file.name)), signal)
    texts.push(...judged.texts.map((content) => ({ path: file.name, content })))
    found.push(...judged.risks)
  }
  kept.fingerprint = fingerprint
  return {
    name,
    description: describeSkill(skillMdContent, name),
    tempPath: folder,
    files: files.map(toEntry),
    risks: [...kept.leftOut, ...found],
    skillMdContent,
    texts,
    isInstalled: (await findSkill(name)) !== undefined,
  }
}

async function judgeNames(names: string[], signal: AbortSignal): Promise<SkillRisk[]> {
  const content = names.map((name) => name.replace(/[-_.]/g, ' ')).join('\n\n\n')
  const risks = await judgeText(content, { isScript: false, isSkillFile: false }, signal)
  return risks.map(({ line = 1, ...risk }) => ({ ...risk, file: names[(line - 1) / 3] ?? '' }))
}

const STARTS =
  /(?:\b(?:node|deno run|bun|python3?|py|ruby|perl|php|source|pwsh|powershell|(?:ba|z|da|k)?sh)\s+(?:-[\w-]+\s+)*|\brequire\(\s*)["'`]?([^\s"'`]{1,200})/g

/** The names of the files that a text tells to run, whatever their endings say. */
const findStarted = (text: string): string[] =>
  [...text.matchAll(STARTS)].map(([, path = '']) => path.replace(/^.*[/\\]/, '').replace(/[.,;:)]+$/, ''))

async function judgeFile(
  { name, type }: { name: string; type: string },
  isStarted: boolean,
  bytes: Buffer,
  signal: AbortSignal,
) {
  const isSkillFile = name === SKILL_FILE
  const isProse = PROSE.test(type) || (type === 'unknown' && NOTICE.test(basename(name)))
  const isRun = isStarted || (bytes[0] === 0x23 && bytes[1] === 0x21)
  const texts = readTexts(bytes, isSkillFile || isRun || PROSE.test(type) || SCRIPT.test(type))
  const risks = isUtf8(bytes) && !bytes.includes(0) ? [] : judgeBytes({ name, type }, bytes)
  const kind = { isScript: isSkillFile || isRun || !isProse, isSkillFile }
  for (const text of texts) {
    for (const risk of await judgeText(text, kind, signal))
      if (!risks.some(({ line, category }) => line === risk.line && category === risk.category))
        risks.push({ ...risk, file: name })
  }
  return { texts, risks }
}

function judgeBytes({ name, type }: { name: string; type: string }, bytes: Buffer): SkillRisk[] {
  const isWide = bytes[0] === 0xff && bytes[1] === 0xfe
  const begin = bytes.subarray(0, 4).toString('hex')
  const isProgram = PROGRAM.test(type) || PROGRAM_BEGINS.some((mark) => begin.startsWith(mark))
  const detail = isProgram
    ? 'program'
    : ARCHIVE.test(type)
      ? 'archive'
      : (SCRIPT.test(type) && !isWide) || name === SKILL_FILE
        ? 'unreadableScript'
        : undefined
  return detail ? [{ severity: 'warning', category: 'execution', detail, file: name }] : []
}
