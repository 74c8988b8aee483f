/** Puts comments and tracked changes into a Word document, as a colleague would who reviews it. */
import { resolve } from 'node:path'
import { needOutput, Refusal, readJson, refuseToReplace, run, writeResult } from './shared/command-line.mjs'
import { findWords, showPlace } from './shared/find-words.mjs'
import { openOffice } from './shared/office-file.mjs'
import { partsWords } from './shared/office-texts.mjs'
import { find, findAll, findDeep, get, isNamed, textOf } from './shared/xml.mjs'
import { emptyPart, partType } from './word-styles.mjs'

const USAGE = `Usage: node review.mjs FILE.docx NOTES.json --out REVIEWED.docx [--author "NAME"]
  NOTES.json: [{ "text": "exact words of one paragraph", "comment": "why", "change": "the words in their place" }, …]
  Each has a comment, a change or both; a change of "" deletes. "occurrence": 2 means the second place with these words.`

const W = 'http://schemas.openxmlformats.org/wordprocessingml/2006/main'

run(
  USAGE,
  { names: ['FILE.docx', 'NOTES.json'], options: { out: { type: 'string' }, author: { type: 'string' } } },
  async (options, [path, list]) => {
    const out = needOutput(options.out, 'Contract (reviewed).docx')
    refuseToReplace(out, options.replace)
    const office = await openOffice(path, 'docx')
    const notes = await readJson(resolve(list))
    if (!Array.isArray(notes) || !notes.length)
      throw new Refusal(`${list} must hold a list of notes.\n${USAGE}`)
    const reviewer = createReviewer(office, options.author ?? 'Zenthari')
    // The places of all notes are found before anything is changed, so that no note refers to what another one has written.
    const places = notes.map((note) => ({ note, ...locate(office.tree(office.main), note) }))
    // Gathers the problems of all notes, so that one run names every note that has to be
    // corrected.
    const problems = places.flatMap(({ problem }) => problem ?? [])
    if (problems.length) throw new Refusal(`Nothing was written.\n${problems.join('\n')}`)
    // Offsets count from the start of their own paragraph, so this order means something only
    // among notes of the same paragraph. There, a note overlaps an earlier one whose end lies
    // beyond its start: 0–6 and 5–9 are refused, 0–5 and 5–9 are not.
    const inOrder = places.toSorted((one, other) => one.start - other.start)
    for (const [index, { paragraph, start, note }] of inOrder.entries()) {
      if (inOrder.slice(0, index).some((other) => other.paragraph === paragraph && other.end > start)) {
        throw new Refusal(
          `Two notes are on the same words: "${note.text}". Make one of them, or name fewer words.`,
        )
      }
    }
    // Goes from the last place to the first, since a mark shifts the offsets behind it: deleted
    // text no longer counts and inserted text does. With "old" changed to "newer", all that
    // follows in the paragraph would stand two letters further on.
    for (const place of inOrder.toReversed()) reviewer.mark(place)
    await writeResult(out, office.toBytes(), options.replace)
    console.log(`Written: ${out} (${notes.length} notes)`)
    for (const { shown } of places) console.log(`- ${shown}`)
  },
)

/**
 * Answers either a place, with its paragraph and offsets, or a problem in words; it throws nothing
 * itself, so the caller can collect the problems.
 */
function locate(root, { text, comment, change, occurrence = 1 }) {
  if (typeof text !== 'string' || !text)
    return { problem: 'A note has no "text" that says where it belongs.' }
  if (comment === undefined && change === undefined)
    return { problem: `The note on "${text}" has no comment and no change.` }
  // Counts down over the whole document, not for each paragraph. With an occurrence of 2 and one
  // hit each in the first and third paragraphs, it goes from 2 to 1 to 0 and answers the third.
  let left = occurrence
  const longer = new Set()
  for (const paragraph of findDeep(root, 'p')) {
    const breaks = new Set()
    const words = runsOf(paragraph, breaks)
      .map((each) => each.text)
      .join('')
    for (const place of findWords(words, text, breaks)) {
      // A hit inside a longer word does not count as an occurrence; it is kept only to explain a
      // failed search.
      if (place.whole) longer.add(`"${place.whole}"`)
      else left -= 1
      if (!left) return { paragraph, ...place, shown: showPlace(words, place) }
    }
  }
  const others = longer.size ? `, only as a part of ${[...longer].join(', ')}` : ''
  return {
    problem: `"${text}" was not found${occurrence > 1 ? ` ${occurrence} times` : ''}${others}. Copy the words exactly from the document, without marks such as **, and from one paragraph only.`,
  }
}

/**
 * The runs of a paragraph that show text, each with where it stands. What is deleted already is no text any more. `breaks` gets
 * the places at which something else stands between two texts.
 */
function runsOf(paragraph, breaks = new Set()) {
  const runs = []
  let place = 0
  const walk = (parent) => {
    for (const child of parent.children) {
      if (typeof child === 'string' || isNamed(child, 'del') || isNamed(child, 'moveFrom')) continue
      if (isNamed(child, 'r')) {
        for (const each of child.children) {
          // Offsets count only the letters of the text elements. Where partsWords holds for an
          // element between "ab" and "cd", the text is still "abcd" and the break is noted at 2.
          if (isNamed(each, 't')) place += textOf(each).length
          else if (partsWords(each)) breaks.add(place)
        }
        const text = findAll(child, 't').map(textOf).join('')
        // Descends into links, insertions and other wrappers, so `parent` is whatever holds the
        // run directly, and replacements must be made there. Text boxes have paragraphs of their
        // own, and AlternateContent can hold the same content twice, so counting either here would
        // upset the offsets.
        if (text) runs.push({ run: child, parent, text })
      } else if (!['pPr', 'txbxContent', 'AlternateContent'].some((name) => isNamed(child, name))) walk(child)
    }
  }
  walk(paragraph)
  return runs
}

const element = (name, attributes, children = []) => ({ name: `w:${name}`, attributes, children })

/** Beside the text a run can hold tabs and breaks; each then gets a run of its own where something is marked. */
function splitRuns(paragraph, start, end) {
  let place = 0
  for (const { run, parent, text } of runsOf(paragraph)) {
    const from = place
    place += text.length
    // Leaves runs alone that end at or before the start, or begin at or after the end.
    if (place <= start || from >= end) continue
    const settings = find(run, 'rPr')
    const content = run.children.filter((child) => child !== settings && typeof child !== 'string')
    if (content.length < 2) continue
    // Each part gets its own copy of the formatting, so that a later edit of one does not reach
    // the others.
    const parts = content.map((child) => ({
      ...run,
      children: settings ? [structuredClone(settings), child] : [child],
    }))
    parent.children.splice(parent.children.indexOf(run), 1, ...parts)
  }
}

/**
 * Keeps only the formatting and the given text; anything else in the run is dropped. Callers
 * therefore need runs that hold a single text, which splitRuns provides.
 */
const withText = (run, text, name = 't') => {
  const settings = find(run, 'rPr')
  const node = element(name, { 'xml:space': 'preserve' }, [text])
  return { name: run.name, attributes: {}, children: settings ? [structuredClone(settings), node] : [node] }
}

/**
 * Makes a run border at the offset. With the runs "Hello " and "world", an offset of 8 falls 2
 * letters into the second and gives "wo" and "rld". An offset already on a border changes nothing.
 */
function splitAt(paragraph, offset) {
  let place = 0
  for (const { run, parent, text } of runsOf(paragraph)) {
    const within = offset - place
    if (within > 0 && within < text.length) {
      const parts = [withText(run, text.slice(0, within)), withText(run, text.slice(within))]
      parent.children.splice(parent.children.indexOf(run), 1, ...parts)
      return
    }
    place += text.length
  }
}

function createReviewer(office, author) {
  const date = new Date().toISOString().replace(/\.\d+/, '')
  const root = office.tree(office.main)
  root.attributes['xmlns:w'] ??= W
  let lastId = 0
  for (const name of ['ins', 'del', 'bookmarkStart', 'moveFrom', 'moveTo']) {
    // New ids start above the highest one found. A missing or unreadable id counts as 0, since a
    // single NaN would spoil the maximum for good.
    for (const each of findDeep(root, name)) lastId = Math.max(lastId, Number(get(each, 'id')) || 0)
  }
  const signed = () => {
    lastId += 1
    return { 'w:id': String(lastId), 'w:author': author, 'w:date': date }
  }

  const addComment = (text) => {
    let part = office.relations(office.main).find(({ type }) => type === 'comments')?.target
    if (!part) {
      part = 'word/comments.xml'
      office.write(part, emptyPart('comments'))
      office.declarePart(part, partType('comments'))
      office.relate(office.main, 'comments', part)
    }
    const comments = office.tree(part)
    // Comments are numbered apart from the tracked changes: the first gets 0, and after 0 and 3
    // comes 4. This id replaces the one from signed() below, because it is written later in the
    // same object.
    const id = String(
      1 + Math.max(-1, ...findAll(comments, 'comment').map((each) => Number(get(each, 'id')))),
    )
    const initials = author
      .split(/\s+/)
      .map((word) => word[0])
      .join('')
      .toUpperCase()
    const lines = text
      .split('\n')
      .map((line) =>
        element('p', {}, [element('r', {}, [element('t', { 'xml:space': 'preserve' }, [line])])]),
      )
    comments.children.push(
      element('comment', { 'xmlns:w': W, ...signed(), 'w:id': id, 'w:initials': initials }, lines),
    )
    return id
  }

  return {
    mark({ note, paragraph, start, end }) {
      // This must come before splitAt, which would lose a tab or break that shares a run with the
      // text. Afterwards such a tab has a run without text, so it is never among the chosen runs
      // and a change leaves it in place.
      splitRuns(paragraph, start, end)
      splitAt(paragraph, start)
      splitAt(paragraph, end)
      let place = 0
      const chosen = runsOf(paragraph).filter(({ text }) => {
        place += text.length
        // After the splits no run crosses either edge, so the end of a run is enough to tell. With
        // runs of 3, 4 and 5 letters and the range 3–7, the ends are 3, 7 and 12, and only the
        // second is chosen.
        return place > start && place <= end
      })
      const [first, last] = [chosen[0], chosen.at(-1)]
      const before = (item, ...added) =>
        item.parent.children.splice(item.parent.children.indexOf(item.run), 0, ...added)
      const after = (item, ...added) =>
        item.parent.children.splice(item.parent.children.indexOf(item.run) + 1, 0, ...added)
      const id = note.comment === undefined ? undefined : addComment(String(note.comment))
      if (id !== undefined) {
        // The end of the comment is placed before any change is made. An insertion then goes
        // directly behind the last run, and so still inside the commented range.
        after(
          last,
          element('commentRangeEnd', { 'w:id': id }),
          element('r', {}, [element('commentReference', { 'w:id': id })]),
        )
        before(first, element('commentRangeStart', { 'w:id': id }))
      }
      if (note.change === undefined) return
      // The insertion has to precede the loop, which takes `last.run` out of its parent; indexOf
      // would then give -1 and the new text would land at the parent's beginning. It takes the
      // formatting of the first chosen run.
      if (note.change) after(last, element('ins', signed(), [withText(first.run, String(note.change))]))
      // Every run is wrapped by itself, since the chosen runs may have different parents. Deleted
      // text must stand in delText, not in t.
      for (const { run, parent, text } of chosen) {
        parent.children[parent.children.indexOf(run)] = element('del', signed(), [
          withText(run, text, 'delText'),
        ])
      }
    },
  }
}
