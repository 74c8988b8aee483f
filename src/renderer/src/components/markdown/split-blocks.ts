/**
 * Cuts an answer into blocks that can be parsed each by itself, while it grows: every line is looked at once, and
 * what is finished is never touched again. So the cost of a new piece does not depend on what came before it.
 */
import { readDefinitions } from './definitions.ts'

export interface AnswerBlock {
  /** A note is drawn below the whole text, wherever it stands in it. */
  kind: 'markdown' | 'code' | 'note'
  text: string
  /** Of a note: what the text calls it. */
  label?: string
  /** Of code: what stands behind its fence. */
  language?: string
  /** Goes on with the list, table or paragraph before it, which grew too long for one block. */
  isContinued?: boolean
  /** Still being written. */
  isOpen?: boolean
}

export interface SplitAnswer {
  /** All blocks in order, in parts of equal size: only the last part is another list than before. */
  parts: AnswerBlock[][]
  /** As `withDefinitions` takes them. */
  definitions: string
  /** What the text calls its notes, in the order in which it names them. */
  noteLabels: string[]
}

const BLOCKS_PER_PART = 8
/** In letters. The time that parsing takes grows faster than its text, and hostile texts make that much worse. */
const LONGEST_BLOCK = 6_000

const FENCE = /^( {0,3})(`{3,}(?=[^`]*$)|~{3,})(.*)$/
const LIST_ITEM = /^ {0,3}(?:[-*+]|(\d{1,9})[.)])(?:[ \t]|$)/
/** Headings, rules and quotes: any list may begin right below them. */
const ENDS_ITSELF = /^ {0,3}(?:>|#{1,6}(?:[ \t]|$)|([-*_])[ \t]*(?:\1[ \t]*){2,}$|=+[ \t]*$)/
/** The first item of a list that may begin right below a line of text. */
const FIRST_ITEM = /^ {0,3}(?:[-*+]|1[.)])[ \t]+\S/
const TABLE_RULE = /^ {0,3}\|?[ \t]*:?-+:?[ \t]*(?:\|[ \t]*:?-+:?[ \t]*)*\|?[ \t]*$/
const HEADING = /^ {0,3}#{1,6}(?:[ \t]|$)/
/** HTML that goes on past blank lines, until it is closed. */
const MARKUP = [
  { start: /^ {0,3}<(?:pre|script|style|textarea)(?:[\s>]|$)/i, end: /<\/(?:pre|script|style|textarea)>/i },
  { start: /^ {0,3}<!--/, end: /-->/ },
  { start: /^ {0,3}<\?/, end: /\?>/ },
  { start: /^ {0,3}<!\[CDATA\[/, end: /\]\]>/ },
]
const NOTE = /^ {0,3}\[\^([^\]\s]+)\]:[ \t]*/
const NOTE_INDENT = 4
/** The marks of notes. Code is matched first, and so passed over: there, "[^a]" stands for all other letters. */
const NOTE_LABEL = /`[^`]*`|\[\^([^\]\s]+)\]/g

export function createBlockSplitter(): (text: string) => SplitAnswer {
  let seen = ''
  let state = startState()
  /** The definitions in the block that is being written, as far as its lines are whole. */
  let open = { until: 0, definitions: '' }
  return (text) => {
    if (!text.startsWith(seen)) {
      state = startState()
      open = { until: 0, definitions: '' }
    }
    seen = text
    let end = text.indexOf('\n', state.lineStart)
    while (end >= 0) {
      takeLine(state, text, end)
      state.lineStart = end + 1
      end = text.indexOf('\n', state.lineStart)
    }
    if (open.until !== state.lineStart) {
      const lines = state.fence ? '' : text.slice(state.blockStart, state.lineStart)
      open = { until: state.lineStart, definitions: readDefinitions(lines) }
    }
    const lastLine = state.fence ? '' : text.slice(state.lineStart)
    return {
      parts: openBlocks(state, text).reduce(withBlock, state.parts),
      definitions: state.definitions + open.definitions,
      noteLabels: withLabels(state.noteLabels, lastLine),
    }
  }
}

function startState() {
  return {
    parts: [] as AnswerBlock[][],
    definitions: '',
    noteLabels: [] as string[],
    lineStart: 0,
    /** Where the open block begins. */
    blockStart: 0,
    fence: null as { marker: string; indent: number; language: string; contentStart: number } | null,
    /** What ends the markup that began with one of `MARKUP`. */
    markupEnd: null as RegExp | null,
    isNote: false,
    /** The column in which the content of the block's list entries, or of its note, begins; 0 when it is neither. */
    contentIndent: 0,
    /** Whether the block's first line tells that it is indented code. */
    isIndented: false,
    isContinued: false,
    afterBlank: false,
    isBelowNoText: false,
    previousLine: 0,
    /** The head of a table and its rule, which a long table repeats. */
    tableHead: '',
    isTableContinued: false,
  }
}
type State = ReturnType<typeof startState>

function takeLine(state: State, text: string, end: number): void {
  const start = state.lineStart
  const line = text.slice(start, text[end - 1] === '\r' ? end - 1 : end)
  if (state.fence) {
    if (!closesFence(line, state.fence.marker)) return
    finish(state, codeBlock(text, state.fence, start), end + 1)
    state.fence = null
    return
  }
  if (state.markupEnd) {
    if (state.markupEnd.test(line) || end - state.blockStart > LONGEST_BLOCK) state.markupEnd = null
    return
  }
  if (!line.trim()) {
    state.afterBlank = true
    return
  }
  const fence = FENCE.exec(line)
  // A fence that is indented as far as the content of a list item belongs to it.
  if (fence && (!state.contentIndent || (fence[1]?.length ?? 0) < state.contentIndent)) {
    const [, indent = '', marker = '', info = ''] = fence
    finish(state, markdownBlock(state, text, start), start)
    const language = info.trim().split(/\s/, 1)[0] ?? ''
    state.fence = { marker, indent: indent.length, language, contentStart: end + 1 }
    return
  }
  if (state.blockStart < start && beginsBlock(state, line)) {
    finish(state, markdownBlock(state, text, start), start)
  } else if (start - state.blockStart > LONGEST_BLOCK && canBeCut(state, line)) {
    const { tableHead, contentIndent, isIndented } = state
    finish(state, markdownBlock(state, text, start), start)
    Object.assign(state, {
      tableHead,
      contentIndent,
      isIndented,
      isContinued: true,
      isTableContinued: !!tableHead,
    })
  }
  const isWithinItem = state.contentIndent > 0 && line.search(/\S/) >= state.contentIndent
  const markup = isWithinItem ? undefined : MARKUP.find((tag) => tag.start.test(line))
  if (markup && !markup.end.test(line)) state.markupEnd = markup.end
  noteLine(state, text, line, start, end)
}

function noteLine(state: State, text: string, line: string, start: number, end: number): void {
  const isFirst = state.blockStart === start && !state.isContinued
  if (isFirst) {
    state.isNote = NOTE.test(line)
    state.contentIndent = state.isNote ? NOTE_INDENT : 0
  }
  if (isFirst || state.isBelowNoText) state.isIndented = /^(?: {4}|\t)/.test(line)
  state.noteLabels = withLabels(state.noteLabels, line)
  const item = (isFirst || state.contentIndent || state.isBelowNoText ? LIST_ITEM : FIRST_ITEM).exec(line)
  // An entry that stands further in belongs to another entry.
  if (item && (!state.contentIndent || line.search(/\S/) < state.contentIndent)) {
    state.contentIndent = /^ *\S+[ \t]*/.exec(line)?.[0].length ?? 0
  }
  const isTableRule = line.includes('|') && state.previousLine >= state.blockStart && TABLE_RULE.test(line)
  if (isTableRule && !state.tableHead) state.tableHead = text.slice(state.previousLine, end + 1)
  state.previousLine = start
  state.isBelowNoText = ENDS_ITSELF.test(line)
  state.afterBlank = false
}

function beginsBlock(state: State, line: string): boolean {
  if (HEADING.test(line) && !/^ /.test(line)) return true
  if (NOTE.test(line) && line.search(/\S/) < (state.contentIndent || NOTE_INDENT)) return true
  if (state.isNote) return state.afterBlank ? !/^[ \t]/.test(line) : FIRST_ITEM.test(line)
  if (!state.afterBlank) return false
  if (state.contentIndent) return !/^[ \t]/.test(line) && !LIST_ITEM.test(line)
  return !(state.isIndented && /^(?: {4}|\t)/.test(line))
}

/** A list is cut between its items only, and not where the numbers of its items are all the same. */
function canBeCut(state: State, line: string): boolean {
  if (state.isNote) return false
  if (!state.contentIndent) return true
  const item = LIST_ITEM.exec(line)
  return item !== null && !/^ /.test(line) && item[1] !== '1'
}

function closesFence(line: string, marker: string): boolean {
  // A fence that stands further in is part of the code.
  const closing = /^ {0,3}(`+|~+)\s*$/.exec(line)?.[1] ?? ''
  return closing.startsWith(marker)
}

function finish(state: State, block: AnswerBlock | null, nextStart: number): void {
  if (block) state.parts = withBlock(state.parts, block)
  if (block && block.kind !== 'code') state.definitions += readDefinitions(block.text)
  state.blockStart = nextStart
  state.isNote = false
  state.contentIndent = 0
  state.isIndented = false
  state.isContinued = false
  state.isTableContinued = false
  state.afterBlank = false
  state.tableHead = ''
}

/** New lists instead of changed ones: what draws them compares identities. */
function withBlock(parts: AnswerBlock[][], block: AnswerBlock): AnswerBlock[][] {
  const last = parts.at(-1)
  return last && last.length < BLOCKS_PER_PART
    ? [...parts.slice(0, -1), [...last, block]]
    : [...parts, [block]]
}

/**
 * The blocks at the end of the text, as if its last line were whole. More letters may change what that line is, so `state`
 * is left as it was.
 */
function openBlocks(state: State, text: string): AnswerBlock[] {
  const lastLine = text.slice(state.lineStart)
  if (state.fence) {
    const isClosed = closesFence(lastLine, state.fence.marker)
    const block = codeBlock(text, state.fence, isClosed ? state.lineStart : text.length)
    return [isClosed ? block : { ...block, isOpen: true }]
  }
  const isParted = lastLine.trim() && state.blockStart < state.lineStart && beginsBlock(state, lastLine)
  const blocks = isParted
    ? [markdownBlock(state, text, state.lineStart), textBlock(lastLine)]
    : [markdownBlock(state, text, text.length)]
  return blocks.filter((block) => block !== null)
}

function markdownBlock(state: State, text: string, end: number): AnswerBlock | null {
  const own = text.slice(state.blockStart, end)
  if (!own.trim()) return null
  const head = state.isTableContinued ? state.tableHead : ''
  return { ...textBlock(head + own), ...(state.isContinued && { isContinued: true }) }
}

function textBlock(text: string): AnswerBlock {
  const [mark = '', label] = NOTE.exec(text) ?? []
  if (!label) return { kind: 'markdown', text }
  return {
    kind: 'note',
    label: label.toLowerCase(),
    text: text.slice(mark.length).replace(/^(?: {4}|\t)/gm, ''),
  }
}

function withLabels(known: string[], line: string): string[] {
  if (!line.includes('[^')) return known
  const named = [...line.matchAll(NOTE_LABEL)].flatMap(([, label]) => label?.toLowerCase() ?? [])
  return [...new Set([...known, ...named])]
}

function codeBlock(text: string, fence: NonNullable<State['fence']>, end: number): AnswerBlock {
  const content = text.slice(fence.contentStart, end).replace(/\r?\n$/, '')
  const code = fence.indent ? content.replace(new RegExp(`^ {1,${fence.indent}}`, 'gm'), '') : content
  return { kind: 'code', text: code, language: fence.language }
}
