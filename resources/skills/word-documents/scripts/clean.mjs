/** Makes a reviewed Word document final: takes over or drops all tracked changes, and removes the comments. */
import { needOutput, refuseToReplace, run, writeResult } from './shared/command-line.mjs'
import { openOffice } from './shared/office-file.mjs'
import { find, isNamed } from './shared/xml.mjs'
import { COMMENTS } from './word-styles.mjs'

const USAGE = `Usage: node clean.mjs REVIEWED.docx --out FINAL.docx
  [--reject]          as it was before the changes, in place of taking them over
  [--keep-comments]`

/**
 * The parts whose text is settled: the body, all headers and footers, and both kinds of notes.
 * "word/header2.xml" fits, "word/comments.xml" does not.
 */
const PARTS = /^word\/(?:document|header\d*|footer\d*|footnotes|endnotes)\.xml$/

run(
  USAGE,
  {
    names: ['REVIEWED.docx'],
    options: { out: { type: 'string' }, reject: { type: 'boolean' }, 'keep-comments': { type: 'boolean' } },
  },
  async (options, [path]) => {
    const out = needOutput(options.out, 'Final.docx')
    refuseToReplace(out, options.replace)
    const office = await openOffice(path, 'docx')
    const counts = { changes: 0, comments: 0 }
    for (const part of office.names().filter((name) => PARTS.test(name))) {
      settle(office.tree(part), options.reject, counts)
      if (!options['keep-comments']) removeMarks(office.tree(part), counts)
    }
    if (!options['keep-comments']) office.unrelate(office.main, ...COMMENTS)
    await writeResult(out, office.toBytes(), options.replace)
    const what = options.reject ? 'dropped' : 'taken over'
    console.log(`Written: ${out} (changes ${what}: ${counts.changes}, comments removed: ${counts.comments})`)
  },
)

const isOneOf = (node, names) => names.some((name) => isNamed(node, name))

/**
 * Settles the element and all that is in it, in place, and adds to `counts`. Tracked content is
 * either dropped whole or freed from its wrapper.
 */
function settle(element, isRejected, counts) {
  const [deleted, added] = [
    ['del', 'moveFrom'],
    ['ins', 'moveTo'],
  ]
  // Rejecting is the same work with the roles swapped: insertions go and deletions stay.
  const [gone, kept] = isRejected ? [added, deleted] : [deleted, added]
  const old = element.children.find((child) => typeof child === 'object' && /PrChange$/.test(child.name))
  if (old) {
    counts.changes += 1
    // An element that ends in "PrChange" holds how the text looked before a tracked change.
    element.children = isRejected
      ? (old.children[0]?.children ?? [])
      : element.children.filter((child) => child !== old)
  }
  // A deleted or added table row is not wrapped but marked in its own settings, so the whole row
  // is dropped by that mark.
  const isGoneRow = (child) => isNamed(child, 'tr') && gone.some((name) => find(child, 'trPr', name))
  element.children = element.children.flatMap((child) => {
    if (
      typeof child === 'string' ||
      /(?:move(?:From|To)Range|customXml\w+Range)(?:Start|End)$/.test(child.name)
    ) {
      return typeof child === 'string' ? [child] : []
    }
    if (isOneOf(child, gone) || isGoneRow(child)) {
      counts.changes += 1
      return []
    }
    // A mark in the settings of the paragraph's end means that only the end is gone and the text
    // runs on. It is read before `settle`, which removes the mark.
    const isOpen = isNamed(child, 'p') && gone.some((name) => find(child, 'pPr', 'rPr', name))
    settle(child, isRejected, counts)
    if (isOpen) child.isOpen = true
    if (!isOneOf(child, kept)) return [child]
    counts.changes += 1
    return child.children
  })
  // Deleted text has an element name of its own and would not be shown after a rejection. Only the
  // last part changes: "w:delText" becomes "w:t".
  if (isNamed(element, 'delText')) element.name = element.name.replace('delText', 't')
  joinParagraphs(element)
}

/** Joins each paragraph whose end was deleted with the next one. */
function joinParagraphs(element) {
  for (let index = 0; index < element.children.length; index += 1) {
    const paragraph = element.children[index]
    if (!paragraph.isOpen) continue
    delete paragraph.isOpen
    const next = element.children[index + 1]
    // The text moves to the front of the next paragraph, right behind its settings, and those
    // settings apply to the joined one. Without settings the index is -1, and the text goes to the
    // very start.
    const content = paragraph.children.filter((child) => !isNamed(child, 'pPr'))
    if (next && isNamed(next, 'p')) {
      const settings = next.children.findIndex((child) => isNamed(child, 'pPr'))
      next.children.splice(settings + 1, 0, ...content)
    }
    // With no paragraph to join, for instance before a table, one with text stays as it is, and an
    // empty one is removed.
    if (content.length && !isNamed(next, 'p')) continue
    element.children.splice(index, 1)
    // Steps back so that the next paragraph, now in this place, is looked at too. Several open
    // ones in a row thus all run into one.
    index -= 1
  }
}

/**
 * Drops the ends of commented ranges and each run that holds a reference to a comment. Only the
 * references are counted, so a comment counts once and not three times.
 */
function removeMarks(element, counts) {
  element.children = element.children.filter((child) => {
    if (isOneOf(child, ['commentRangeStart', 'commentRangeEnd'])) return false
    const isReference = isNamed(child, 'r') && find(child, 'commentReference')
    if (isReference) counts.comments += 1
    return !isReference
  })
  for (const child of element.children) if (typeof child === 'object') removeMarks(child, counts)
}
