/** Shows what has changed from one version of a text to another. */
import { extname, resolve } from 'node:path'
import { readText, run, writeResult } from './shared/command-line.mjs'
import { findDifference } from './shared/difference.mjs'
import { openOffice } from './shared/office-file.mjs'
import { readWord } from './shared/word-reader.mjs'

const USAGE = `Usage: node compare.mjs OLD.docx NEW.docx       also for text files, such as those that the skill "pdf" writes
  [--out CHANGES.md]   into a file instead of here`

run(
  USAGE,
  { names: ['OLD', 'NEW'], options: { out: { type: 'string' } } },
  async (options, [old, changed]) => {
    const [before, after] = [await readParagraphs(old), await readParagraphs(changed)]
    const groups = findDifference(before, after)
    const lines = []
    let heading = ''
    let count = 0
    for (const [index, { kind, items }] of groups.entries()) {
      const next = groups[index + 1]
      // Unchanged stretches print nothing, but the last heading in them names the place of the
      // changes that follow. A new stretch right behind an old one was already handled together
      // with it.
      if (kind === 'same') heading = items.findLast((item) => item.startsWith('#')) ?? heading
      else if (kind === 'new' && groups[index - 1]?.kind === 'old') continue
      else {
        const changes =
          kind === 'old' && next?.kind === 'new'
            ? pair(items, next.items)
            : items.map((item) => mark(kind, item))
        count += changes.length
        lines.push(
          `${heading ? `${heading.replace(/^#+ /, 'In "')}"` : 'At the beginning'}:`,
          ...changes.map((change) => `- ${change}`),
          '',
        )
      }
    }
    const text = count
      ? `${count} paragraphs differ. {-This-} was taken out, {+this+} was put in.\n\n${lines.join('\n')}`
      : 'Both say the same.\n'
    if (!options.out) return process.stdout.write(text)
    await writeResult(resolve(options.out), text, options.replace)
    console.log(`Written: ${resolve(options.out)} (${count} paragraphs differ)`)
  },
)

/** Paragraphs come without their numbers, since a new clause changes those of all that follow. */
async function readParagraphs(path) {
  const text =
    extname(path).toLowerCase() === '.docx'
      ? readWord(await openOffice(path, 'docx'), { isOnlyTyped: true })
      : await readText(path)
  // Levels out what is no change of wording: blank lines, list dashes, lines that only draw a
  // table, and code fences. No empty paragraph is left, which `likeness` relies on.
  return text
    .split(/\n+/)
    .map((line) => line.trim().replace(/^- /, ''))
    .filter((line) => line && !/^[|\s-]+$|^```$/.test(line))
}

const mark = (kind, text) => (kind === 'old' ? `{-${text}-}` : `{+${text}+}`)

/** Pairs each old paragraph with the new one that is most like it, as long as they have something in common. */
function pair(old, changed) {
  // Walks through both lists once, and `place` never goes back, so the result keeps the order of
  // the text. Each old paragraph is compared with the next eight new ones at most, which also
  // limits the work.
  const result = []
  let place = 0
  for (const item of old) {
    const scores = changed.slice(place, place + 8).map((other) => likeness(item, other))
    const best = Math.max(0, ...scores)
    if (best < 0.35) {
      result.push(mark('old', item))
      continue
    }
    const found = place + scores.indexOf(best)
    // New paragraphs that were passed over on the way to the match are listed ahead of it as
    // added.
    result.push(
      ...changed.slice(place, found).map((other) => mark('new', other)),
      showWords(item, changed[found]),
    )
    place = found + 1
  }
  return [...result, ...changed.slice(place).map((other) => mark('new', other))]
}

/** Splits a text into words. Chinese and Japanese have no blanks between them, so each sign counts as one. */
const toWords = (text) => text.match(/[\u2e80-\uffef]|[^\s\u2e80-\uffef]+\s*|\s+/g) ?? []

/**
 * The share of common words, from 0 to 1. "the red car" and "the blue car" share two of three
 * words each, so 2 * 2 / 6 gives 0.67, well above the 0.35 that `pair` asks for. A word includes
 * the blanks behind it.
 */
function likeness(one, other) {
  const [words, others] = [toWords(one), new Set(toWords(other))]
  return (words.filter((word) => others.has(word)).length * 2) / (words.length + toWords(other).length)
}

/**
 * Compares word by word and marks only what differs, as in "the {-red -}{+blue +}car". Joining the
 * pieces needs no blanks, since the words still carry theirs.
 */
const showWords = (old, changed) =>
  findDifference(toWords(old), toWords(changed))
    .map(({ kind, items }) => (kind === 'same' ? items.join('') : mark(kind, items.join(''))))
    .join('')
