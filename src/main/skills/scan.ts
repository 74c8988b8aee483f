/** Looks through what was put aside: which files there are, what in them is risky, and what the agent would read. */
import { readFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import type { SkillFile, SkillRisk, SkillScanResult } from '#shared/services/skills.ts'
import { describeSkill } from './describe.ts'
import { listFiles, readText, toEntry } from './files.ts'
import { findSkill, SKILL_FILE } from './folders.ts'
import { findAside } from './put-aside.ts'
import { findSending, SCRIPT_RULES, TEXT_RULES } from './risk-rules.ts'

const SCRIPT =
  /^\.(?:py|pyw|[cm]?[jt]sx?|sh|bash|zsh|fish|command|ps1|psm1|bat|cmd|vbs|wsf|rb|pl|php|lua|awk|applescript|scpt|r|jl)$/
const PROGRAM = /^\.(?:exe|com|scr|msi|dll|so|dylib|node|jar|class|pyc|wasm|app|deb|rpm|appimage)$/
const ARCHIVE = /^\.(?:zip|tar|gz|tgz|bz2|xz|7z|rar|whl)$/
/** ELF, Windows, and the two forms of macOS. */
const PROGRAM_BEGINS = ['7f454c46', '4d5a', 'cffaedfe', 'cafebabe']
/** The host answers others in between. */
const LINES_AT_ONCE = 2000

export async function scan(folder: string, signal: AbortSignal): Promise<SkillScanResult> {
  const kept = findAside(folder)
  if (!kept) throw new Error('This folder was not put aside.')
  const name = basename(folder)
  const skillMdContent = await readFile(join(folder, SKILL_FILE), 'utf8')
  const files = await listFiles(folder)
  const texts: SkillFile[] = []
  const found: SkillRisk[] = []
  // First what the agent reads first.
  for (const file of files.toSorted(
    (one, other) => Number(other.name === SKILL_FILE) - Number(one.name === SKILL_FILE),
  )) {
    signal.throwIfAborted()
    const bytes = await readFile(join(folder, file.name))
    const content = readText(bytes)
    if (content === undefined) found.push(...judgeBytes(file, bytes))
    else {
      texts.push({ path: file.name, content })
      const isScript = file.name === SKILL_FILE || SCRIPT.test(file.type) || content.startsWith('#!')
      const isNameless =
        file.type === 'unknown' && !/^(?:licen[cs]e|notice|authors|copying)/i.test(basename(file.name))
      found.push(...(await judgeText(file.name, content, isScript || isNameless, signal)))
    }
  }
  kept.isScanned = true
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

/** One finding for each line and category. */
async function judgeText(
  file: string,
  content: string,
  isScript: boolean,
  signal: AbortSignal,
): Promise<SkillRisk[]> {
  // A mark of the encoding at the very beginning hides nothing.
  const lines = content.replace(/^\uFEFF/, '').split('\n')
  const risks: SkillRisk[] = []
  const known = new Set<string>()
  const note = ({ severity, category, detail }: Omit<SkillRisk, 'file'>, line: number) => {
    const place = `${line} ${category}`
    if (known.has(place)) return
    known.add(place)
    risks.push({ severity, category, detail, file, line })
  }
  for (const rule of isScript ? [...SCRIPT_RULES, ...TEXT_RULES] : TEXT_RULES) {
    for (const [index, line] of lines.entries()) {
      if (index % LINES_AT_ONCE === LINES_AT_ONCE - 1) await nextTurn(undefined, { signal })
      if (rule.matches(line)) note(rule, index + 1)
    }
  }
  const sending = isScript && file !== SKILL_FILE ? findSending(lines) : undefined
  if (sending) note({ severity: 'danger', category: 'exfiltration', detail: 'readsAndSends' }, sending)
  return risks
}

function judgeBytes({ name, type }: { name: string; type: string }, bytes: Buffer): SkillRisk[] {
  const begin = bytes.subarray(0, 4).toString('hex')
  const isProgram = PROGRAM.test(type) || PROGRAM_BEGINS.some((mark) => begin.startsWith(mark))
  const detail = isProgram
    ? 'program'
    : ARCHIVE.test(type)
      ? 'archive'
      : SCRIPT.test(type) || name === SKILL_FILE
        ? 'unreadableScript'
        : undefined
  return detail ? [{ severity: 'warning', category: 'execution', detail, file: name }] : []
}
