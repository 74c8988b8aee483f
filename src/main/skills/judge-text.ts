/** What is risky in a text of a skill, line by line. */
import type { SkillRisk } from '#shared/services/skills.ts'
import { COMMAND_RULES, findSending, type Rule, SCRIPT_RULES, TEXT_RULES } from './risk-rules.ts'

/** Nobody reads more findings of the same kind. */
const MOST_ALIKE = 20

type Finding = Omit<SkillRisk, 'file'>

/** One finding for each line and category; of many that are alike, the first, and how many more there are. */
export function judgeText(
  content: string,
  { isScript, isSkillFile }: { isScript: boolean; isSkillFile: boolean },
): Finding[] {
  // A byte order mark at the very beginning is no hidden character.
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
    // A match that lies wholly in the next lines is noted there.
    if (!rule.matches(sentences[index + 1] ?? '')) note(rule, index + 1)
  })
  const sending = isScript && !isSkillFile ? findSending(lines) : undefined
  if (sending) note({ severity: 'danger', category: 'exfiltration', detail: 'readsAndSends' }, sending)
  return risks
}

/** A line behind which a shell reads on. The row of a table ends with "|" as well, but also begins with it. */
const GOES_ON = /(?:\\| `| \^)$|^\s*[^|\s].*[^|\s]\s*\|\s*$/

/** Puts the whole of a command that goes over several lines into its first line, and empties the others. */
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
/** Longer than anything that a rule looks for at the end of a line. */
const END_OF_LINE = 200

/**
 * Joins a line with the next ones, since a sentence may go on there, behind the signs of a quotation, a list or a comment.
 */
const joinSentence = (lines: string[], start: number): string =>
  lines
    .slice(start, start + LINES_OF_SENTENCE)
    .map((line, index) =>
      index ? line.slice(0, END_OF_LINE).replace(/^[\s>*#/-]+/, '') : line.slice(-END_OF_LINE),
    )
    .join(' ')
