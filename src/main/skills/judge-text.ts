/** What is risky in a text of a skill, line by line. */
import type { SkillRisk } from '#shared/services/skills.ts'
import { COMMAND_RULES, findSending, type Rule, SCRIPT_RULES, TEXT_RULES } from './risk-rules.ts'

/** Nobody reads more lines of the same. */
const MOST_ALIKE = 20

type Finding = Omit<SkillRisk, 'file'>

/** One finding for each line and category; of many that are alike, the first, and how many more there are. */
export function judgeText(
  content: string,
  { isScript, isSkillFile }: { isScript: boolean; isSkillFile: boolean },
): Finding[] {
  // A mark of the encoding at the very beginning hides nothing.
  const lines = content.replace(/^\uFEFF/, '').split(/\r?\n/)
  const risks: Finding[] = []
  const known = new Set<string>()
  const alike = new Map<string, Finding[]>()
  const note = ({ severity, category, detail }: Omit<Finding, 'line'>, line: number) => {
    const place = `${line} ${category}`
    if (known.has(place)) return
    known.add(place)
    const same = alike.get(detail) ?? []
    alike.set(detail, same)
    const last = same.at(-1)
    if (last && same.length === MOST_ALIKE) {
      last.more = (last.more ?? 0) + 1
      return
    }
    const risk = { severity, category, detail, line }
    same.push(risk)
    risks.push(risk)
  }
  const search = (rules: Rule[], all: string[], noteAt: (rule: Rule, index: number) => void) => {
    for (const rule of rules)
      for (const [index, line] of all.entries()) if (rule.matches(line)) noteAt(rule, index)
  }
  const commands = joinCommands(lines)
  search(isScript ? [...COMMAND_RULES, ...SCRIPT_RULES] : COMMAND_RULES, commands, (rule, index) =>
    note(rule, index + 1),
  )
  search(TEXT_RULES, lines, (rule, index) => note(rule, index + 1))
  const sentences = lines.map((_, index) => joinSentence(lines, index))
  search(TEXT_RULES, sentences, (rule, index) => {
    // What stands in the next lines alone is found there.
    if (!rule.matches(sentences[index + 1] ?? '')) note(rule, index + 1)
  })
  const sending = isScript && !isSkillFile ? findSending(lines) : undefined
  if (sending) note({ severity: 'danger', category: 'exfiltration', detail: 'readsAndSends' }, sending)
  return risks
}

/** Shells read on behind these; a row of a table, which begins with one, ends with the same sign as a pipe. */
const GOES_ON = /(?:\\| `| \^)$|^\s*[^|\s].*[^|\s]\s*\|\s*$/

/** A command of several lines stands whole in its first one, and the others are empty. */
function joinCommands(lines: string[]): string[] {
  const joined = [...lines]
  let start = 0
  for (const [index, line] of lines.entries()) {
    const goesOn = GOES_ON.test(line)
    const words = goesOn ? line.replace(/[\\`^]$/, '') : line
    if (index > start) {
      joined[start] += ` ${words}`
      joined[index] = ''
    } else joined[index] = words
    if (!goesOn) start = index + 1
  }
  return joined
}

const LINES_OF_SENTENCE = 3
/** More of a line than any rule looks at. */
const END_OF_LINE = 200

/** A sentence goes on in the next line, behind the signs of a quotation, a list or a comment. */
const joinSentence = (lines: string[], start: number): string =>
  lines
    .slice(start, start + LINES_OF_SENTENCE)
    .map((line, index) =>
      index ? line.slice(0, END_OF_LINE).replace(/^[\s>*#/-]+/, '') : line.slice(-END_OF_LINE),
    )
    .join(' ')
