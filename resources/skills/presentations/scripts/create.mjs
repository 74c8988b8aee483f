/** Makes a PowerPoint presentation of a Markdown text, by itself or in the looks of a template. */
import { dirname, resolve } from 'node:path'
import { createDeck } from './deck.mjs'
import { needOutput, Refusal, readText, refuseToReplace, run, writeResult } from './shared/command-line.mjs'
import { findNotes, parseMarkdown, plainText } from './shared/markdown.mjs'
import { openOffice } from './shared/office-file.mjs'
import { isWrittenFromRight, readLanguage } from './shared/text-language.mjs'
import { newPresentation } from './slide-master.mjs'

/**
 * Splits a Markdown text into slides, adds them one by one to a presentation that is new or opened
 * from a template, and writes the result. The target and the colour are checked before the text is
 * read, and a text without slides is refused before a template is opened. The deck works on
 * `office`, so its bytes are taken only after the last slide. Problems gathered on the way are
 * printed at the end and do not stop the writing.
 */
const USAGE = `Usage: node create.mjs TEXT.md --out NEW.pptx
  [--language de]         in which the text is written
  [--template FORM.pptx]  takes its looks; its own slides are left out
  [--color 2F6DB5]        the main colour, without a template`

run(
  USAGE,
  {
    names: ['TEXT.md'],
    options: {
      out: { type: 'string' },
      language: { type: 'string' },
      template: { type: 'string' },
      color: { type: 'string' },
    },
  },
  async ({ out: target, template, language: code, color = '2F6DB5', replace }, [source]) => {
    const out = needOutput(target, 'Talk.pptx')
    refuseToReplace(out, replace)
    // "#2f6db5" is accepted too and becomes 2F6DB5.
    const colour = color.replace('#', '').toUpperCase()
    if (!/^[\dA-F]{6}$/.test(colour))
      throw new Refusal(`"${color}" is no colour. Write six digits such as 2F6DB5.`)
    const language = readLanguage(code)
    const text = await readText(source)
    const slides = toSlides(parseMarkdown(text))
    if (!slides.length)
      throw new Refusal(`${source} has no headings. Each slide begins with a line "## Its message".`)
    const office = template
      ? await openOffice(template, 'pptx', { isTemplate: true })
      : newPresentation(colour)
    const deck = createDeck(office, dirname(resolve(source)), {
      hasTemplate: template !== undefined,
      isRight: isWrittenFromRight(text, language),
      language,
    })
    for (const slide of slides) await deck.add(slide)
    await writeResult(out, office.toBytes(), replace)
    console.log(`Written: ${out} (${slides.length} slides)`)
    for (const problem of deck.problems) console.log(problem)
  },
)

/** "#" is the title, or later the beginning of a part; "##" a slide; "###" a column of it. */
function toSlides(blocks) {
  const slides = []
  for (const block of blocks) {
    const last = slides.at(-1)
    // Matched against the plain text, so that a mark such as "**Notes:**" in bold is found as
    // well. The length of the match later cuts the mark off.
    const note =
      block.type === 'paragraph'
        ? /^(?:Speaker )?(?:Notes?|备注|讲稿)\s*[:：]\s*/i.exec(plainText(block.content))
        : undefined
    if (block.type === 'heading' && block.level <= 2) {
      // Only a "#" before all other slides is the title; one that follows any slide opens a
      // section. Each slide starts with one column without a heading, for blocks that come before
      // the first "###".
      const kind = block.level === 2 ? 'content' : slides.length ? 'section' : 'title'
      slides.push({ kind, title: block.content, columns: [{ blocks: [] }], notes: [] })
    } else if (!last || block.type === 'rule' || block.type === 'pageBreak') continue
    else if (note) {
      // The first text is the paragraph, which carries the mark; the others are its footnotes and
      // are kept whole.
      const [text, ...footnotes] = toTexts(block)
      last.notes.push(text.slice(note[0].length), ...footnotes)
    }
    // Paragraphs behind a note belong to it, up to the next heading.
    else if (last.notes.length && block.type !== 'heading') last.notes.push(...toTexts(block))
    else if (block.type === 'heading') {
      // The untouched first column is replaced, as it would otherwise stand empty beside this one.
      // If it already holds blocks, it stays and the new column follows.
      const column = { heading: block.content, blocks: [] }
      if (last.columns.length === 1 && !last.columns[0].heading && !last.columns[0].blocks.length)
        last.columns = [column]
      else last.columns.push(column)
    } else last.columns.at(-1).blocks.push(block)
  }
  return slides
}

/**
 * Flattens a block into plain lines for the notes. A paragraph gives its text and then its
 * footnotes; a list puts "- " before each line, so a nested item gets it twice.
 */
function toTexts(block) {
  if (block.content) {
    const notes = findNotes(block.content).map(({ text, note }) => `${text} ${plainText(note)}`)
    return [plainText(block.content), ...notes]
  }
  if (block.items)
    return block.items
      .flat()
      .flatMap(toTexts)
      .map((text) => `- ${text}`)
  // Code gives its lines and a quote the texts of its blocks; a block with none of these gives an
  // empty list.
  return block.lines ?? (block.blocks ?? []).flatMap(toTexts)
}
