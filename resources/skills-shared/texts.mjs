/**
 * Changes the texts of an office file and nothing else: its looks, pictures, formulas and layout stay. Works on .docx,
 * .pptx and .xlsx.
 */
import { extname, resolve } from 'node:path'
import { needOutput, Refusal, readJson, refuseToReplace, run, writeResult } from './command-line.mjs'
import { findDifference } from './difference.mjs'
import { findWords, showPlace } from './find-words.mjs'
import { renameInFormulas } from './formula-texts.mjs'
import { openOffice } from './office-file.mjs'
import { tellLanguage } from './office-language.mjs'
import { changeText, listTexts, redrawDiagrams, renewCopies } from './office-texts.mjs'
import { renewResults } from './renew-results.mjs'
import { renameTableColumns } from './table-heads.mjs'
import { readLanguage } from './text-language.mjs'
import { addRows } from './word-rows.mjs'
import { readStrings } from './workbook.mjs'

const USAGE = `Usage: node texts.mjs list FILE --out TEXTS.json [--size 80]           every paragraph with its key; with a size in several files
         [--empty]                                                   also the places of a form that are still free
       node texts.mjs apply FILE TEXTS.json … --out NEW_FILE            writes back those that differ
         [--language de]                                             in which the new texts are written
       node texts.mjs replace FILE CHANGES.json --out NEW_FILE          CHANGES.json: { "old text": "new text", … }
         [--parts]                                                   also within longer words and numbers`

/** A changed template is written as a file of the usual kind. */
const TEMPLATES = { dotx: 'docx', potx: 'pptx', xltx: 'xlsx' }

const SHOWN_RESULTS = 20

// Constants that stand below this call, such as `MOST_SHOWN` and `WORD`, have no value until the
// module has run on to them. What the action does before its first `await` must therefore use only
// what stands above, as it does with `TEMPLATES`.
run(
  USAGE,
  {
    names: ['list, apply or replace', 'FILE'],
    most: Number.POSITIVE_INFINITY,
    options: {
      out: { type: 'string' },
      size: { type: 'string' },
      empty: { type: 'boolean' },
      language: { type: 'string' },
      parts: { type: 'boolean' },
    },
  },
  async (options, [action, path, ...lists]) => {
    const ending = extname(path).slice(1).toLowerCase()
    const kind = TEMPLATES[ending] ?? ending
    if (!['docx', 'pptx', 'xlsx'].includes(kind))
      throw new Refusal(`${path} is no .docx, .pptx or .xlsx file.`)
    if (action === 'list' && lists.length)
      throw new Refusal('Nothing was done: "list" takes one file at a time. Run it once for each.')
    const out = needOutput(options.out, action === 'list' ? 'texts.json' : `New.${kind}`)
    if (action !== 'list') refuseToReplace(out, options.replace)
    const language = readLanguage(options.language)
    const office = await openOffice(path, kind)
    const texts = listTexts(office, kind)
    const shown = texts.filter(({ isEmpty }) => !isEmpty)
    if (action === 'list') return writeLists(options.empty ? texts : shown, out, options)
    if (!['apply', 'replace'].includes(action)) throw new Refusal(`"${action}" is no action here.\n${USAGE}`)
    if (!lists.length) throw new Refusal(`The file with the new texts is missing.\n${USAGE}`)
    // Several files with texts become one: where two name the same key, the later one on the
    // command line wins.
    const wanted = Object.assign({}, ...(await Promise.all(lists.map((list) => readJson(resolve(list))))))
    // The old texts, in the order of `texts`. They have to be taken now, since the steps below
    // read `pieces` again as the new texts and pair both by index.
    const before = texts.map(({ pieces }) => pieces.join(''))
    const cellTexts = kind === 'xlsx' ? readStrings(office) : []
    const { count, lines } =
      action === 'apply' ? apply(texts, wanted, kind, office) : replace(texts, wanted, options.parts)
    if (!count && !lines.length) throw new Refusal('Nothing would change, so no file was written.')
    if (kind !== 'xlsx') tellLanguage(office, kind, texts, before, language)
    renewCopies(office, kind, texts)
    const inDiagrams = texts.flatMap(({ key, pieces }, index) =>
      key.startsWith('diagrams/') ? [{ old: before[index], pieces }] : [],
    )
    if (inDiagrams.length) redrawDiagrams(office, inDiagrams)
    let others = []
    if (kind === 'xlsx') {
      renameTableColumns(office)
      const changes = new Map(texts.map(({ pieces }, index) => [before[index], pieces.join('')]))
      const formulas = renameInFormulas(office, changes)
      // The function opens the file at `path` once more, which gives the workbook as it was before
      // the changes.
      others = await renewResults(office, formulas, cellTexts, () => openOffice(path, kind))
    }
    await writeResult(out, office.toBytes(), options.replace)
    // Free places of a form are not in `shown`, yet filling them counts: 5 changes in a form with
    // 3 texts would give -2, so 0 is the least.
    console.log(`Written: ${out} (${count} texts changed, ${Math.max(0, shown.length - count)} as they were)`)
    for (const line of lines) console.log(line)
    if (others.length) {
      console.log(
        `These results are others than before. Where a formula looks for a text that has changed, mend it with the skill "spreadsheets":\n${others.slice(0, SHOWN_RESULTS).join('\n')}`,
      )
      if (others.length > SHOWN_RESULTS) console.log(`And ${others.length - SHOWN_RESULTS} more.`)
    }
  },
)

async function writeLists(texts, out, { size, replace: isAllowed }) {
  // Without a size, all texts go into one part. A file without texts would divide by zero here, so
  // 1 stands in, and the 1 below still gives it a part: `{}` is written.
  const most = Number(size ?? texts.length) || 1
  // 170 texts with a size of 80 make three parts, of 80, 80 and 10.
  const parts = Array.from({ length: Math.ceil(texts.length / most) || 1 }, (_, index) =>
    texts.slice(index * most, (index + 1) * most),
  )
  const names = parts.map((_, index) => (size ? out.replace(/(\.\w+)?$/, `-${index + 1}$1`) : out))
  // All names are checked before the first file is written, so that a name already taken leaves no
  // half of a list behind.
  for (const name of names) refuseToReplace(name, isAllowed)
  for (const [index, part] of parts.entries()) {
    const all = Object.fromEntries(
      part.map(({ key, pieces }) => [key, pieces.length > 1 ? pieces : pieces[0]]),
    )
    await writeResult(names[index], `${JSON.stringify(all, null, 2)}\n`, isAllowed)
    console.log(`Written: ${names[index]} (${part.length} texts)`)
  }
}

function apply(texts, wanted, kind, office) {
  const known = new Map(texts.map((text) => [text.key, text]))
  let count = 0
  const rows = []
  for (const [name, value] of Object.entries(wanted)) {
    // "below KEY" asks for rows below the text with that key. The pattern fits every name, also
    // one with line breaks, so the match is never null.
    const [, below, key] = name.match(/^(below )?(.*)$/s)
    const text = known.get(key)
    if (!text)
      throw new Refusal(
        `The file has no text with the key "${key}". Take the keys from "texts.mjs list" of this same file.`,
      )
    if (below) {
      if (kind !== 'docx') throw new Refusal('Rows can only be added to the tables of Word documents here.')
      rows.push({ key, value, ...text })
      continue
    }
    const pieces = Array.isArray(value) ? value : [value]
    if (pieces.length !== text.pieces.length || pieces.some((piece) => typeof piece !== 'string')) {
      throw new Refusal(
        `"${key}" must have ${text.pieces.length} texts, as in the list: each has a look of its own. Those that are not needed can be "".`,
      )
    }
    if (pieces.every((piece, index) => piece === text.pieces[index])) continue
    changeText(text, pieces)
    count += 1
  }
  for (const { part, paragraph, value, key } of rows) addRows(office.tree(part), paragraph, value, key)
  const added = rows.reduce((sum, { value }) => sum + value.length, 0)
  return { count, lines: added ? [`Rows added: ${added}`] : [] }
}

/**
 * Replaces words, also where they run over several looks: what the new words have in common with the old ones keeps its
 * look. All places are found first, so that "buyer" and "seller" can take each other's. Answers how many texts have changed,
 * and what to say of it.
 */
function replace(texts, wanted, hasParts) {
  if (Object.hasOwn(wanted, ''))
    throw new Refusal('An empty text cannot be replaced. Remove it from the changes.')
  const changes = Object.entries(wanted).map(([old, value]) => ({
    old,
    value: String(value),
    shown: [],
    /** Longer words and numbers in the file of which `old` is only a part. */
    longer: new Set(),
  }))
  let count = 0
  for (const text of texts) {
    const [whole, breaks] = [text.pieces.join(''), findBreaks(text)]
    const found = changes
      .flatMap((change) => findWords(whole, change.old, breaks).map((place) => ({ ...place, change })))
      // Of two matches that begin at the same place, the longer one counts.
      .toSorted((one, other) => one.start - other.start || other.end - one.end)
    const places = []
    // Goes from left to right and drops a match that begins inside the one kept before it. In "new
    // york city", "new york" (0 to 8) stays and "york city" (from 4) falls away.
    for (const place of found.filter((each) => hasParts || !each.whole))
      if (place.start >= (places.at(-1)?.end ?? 0)) places.push(place)
    // What remains are matches inside longer words that no replacement touches. They are noted
    // even where the text stays as it is, for the messages at the end.
    for (const { start, end, change, whole: word } of found)
      if (!places.some((place) => place.start < end && start < place.end)) change.longer.add(`"${word}"`)
    if (!places.length) continue
    for (const place of places) place.change.shown.push(showPlace(whole, place))
    const exchangeAt = (pieces, { start, change }) => exchange(pieces, start, change.old, change.value)
    // Goes from the last place to the first, since all places were counted in the old text:
    // "buyer" turned into "seller" at the front would move everything after it by one letter.
    changeText(text, places.reduceRight(exchangeAt, text.pieces))
    count += 1
  }
  // One change without a place stops them all. This also holds for a change whose every match was
  // dropped for an overlapping one.
  const missing = changes.filter(({ shown }) => !shown.length)
  if (missing.length) {
    const lines = missing.map(
      ({ old, longer }) => `"${old}"${longer.size ? `, only as a part of ${firstOf([...longer])}` : ''}`,
    )
    throw new Refusal(
      `Not found in the file, so nothing was written: ${lines.join('; ')}. Take the exact words from "texts.mjs list", and whole ones; --parts also finds parts of them.`,
    )
  }
  const lines = changes.flatMap(({ old, value, shown }) => [
    `"${old}" → "${value}", places: ${shown.length}`,
    ...shown.slice(0, MOST_SHOWN).map((place) => `- ${place}`),
  ])
  const left = [...new Set(changes.flatMap(({ longer }) => [...longer]))]
  if (left.length)
    lines.push(`Left as they were: ${firstOf(left)}. If you mean them, too, name them whole, or add --parts.`)
  return { count, lines }
}

const firstOf = (words) => words.slice(0, MOST_SHOWN).join(', ') + (words.length > MOST_SHOWN ? ', …' : '')

/** The most places that are listed: an agent who needs all of them reads the new file. */
const MOST_SHOWN = 20

/** The places in a text where a tab or the like stands between two pieces. */
function findBreaks({ groups }) {
  // Counts the letters before each group; one that stands apart gives the offset at which it
  // begins. "Name" and then "Date", set apart by a tab, give 4.
  let place = 0
  return new Set(
    groups.flatMap(({ text, isApart }) => {
      place += text.length
      return isApart ? [place - text.length] : []
    }),
  )
}

/**
 * Splits a text into words, single Chinese signs and single other signs. Nothing is left out, line
 * breaks included, so the items joined give the text again, and `exchange` can count offsets by
 * their lengths.
 */
const WORD = /(?:(?!\p{Script=Han})[\p{L}\p{N}])+|./gsu

/**
 * Changes only the words that differ. From "the buyer pays" to "the seller pays" at 0, "the "
 * moves `start` to 4, and then 4 to 9 becomes "seller"; "pays" is not touched and keeps its look.
 */
function exchange(pieces, place, old, value) {
  let [result, start, removed, added] = [pieces, place, '', '']
  const differences = findDifference(old.match(WORD), value.match(WORD) ?? [])
  // The empty item at the end makes sure that a change in the last words is written, too, since
  // only "same" sets it off.
  for (const { kind, items } of [...differences, { kind: 'same', items: [] }]) {
    const text = items.join('')
    if (kind === 'old') removed += text
    else if (kind === 'new') added += text
    else {
      if (removed || added) result = splice(result, start, start + removed.length, added)
      start += added.length + text.length
      removed = ''
      added = ''
    }
  }
  return result
}

/**
 * Puts `value` in place of the letters from `start` to `end`, into the first piece that they
 * touch; the others only lose theirs. ["bu", "yer"] from 0 to 5 with "seller" gives ["seller",
 * ""]. The number of pieces stays, as each has a look of its own.
 */
function splice(pieces, start, end, value) {
  let [added, first] = [value, 0]
  return pieces.map((piece) => {
    const [from, to] = [Math.max(0, start - first), Math.min(piece.length, end - first)]
    first += piece.length
    // Where nothing is taken away, new words follow those before them.
    if (start === end ? from > piece.length : from >= to) return piece
    // After an insertion, `to` can be negative in the pieces that follow. Without the maximum,
    // `slice` would then count from their end and lose letters.
    const changed = piece.slice(0, from) + added + piece.slice(Math.max(from, to))
    added = ''
    return changed
  })
}
