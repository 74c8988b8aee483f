/*
 * Checks how a growing answer is cut into blocks, which link definitions are found in it, and that
 * finished blocks keep their identity. Most cases pass a whole text once to a new splitter; one
 * feeds a single splitter letter by letter, as it keeps its state between calls.
 */
import { expect, test } from 'vitest'
import { type AnswerBlock, createBlockSplitter } from './split-blocks.ts'

const lines = (...texts: string[]) => `${texts.join('\n')}\n`

const split = (text: string): AnswerBlock[] => createBlockSplitter()(text).parts.flat()
/**
 * Blocks keep the line ends and blank lines behind them, which these cases do not look at.
 */
const texts = (text: string) => split(text).map((block) => block.text.trim())

// Below a heading, "10. b" may begin a list, whose content then starts in column 4, so the
// indented "c" stays in it after the blank line. In the case of notes, "[^3]" stands as far in as
// the content of "- f" and so belongs to that entry.
test.each([
  ['blank lines part paragraphs', 'a\nb\n\nc', ['a\nb', 'c']],
  ['a list keeps its paragraphs and its later items', '- a\n\n  b\n\n- c\n\nd', ['- a\n\n  b\n\n- c', 'd']],
  [
    'a fence in a list item stays there',
    '1. a\n   ```\n   x\n\n   y\n   ```\n\nb',
    ['1. a\n   ```\n   x\n\n   y\n   ```', 'b'],
  ],
  [
    'a list right below a text keeps what belongs to its entries',
    'a\n1. b\n\n    c\n   ```\n   x\n   ```\n2. d\n\ne',
    ['a\n1. b\n\n    c\n   ```\n   x\n   ```\n2. d', 'e'],
  ],
  ['a fence further in does not close', '```md\n- a\n    ```\n    x\n```\nb', ['- a\n    ```\n    x', 'b']],
  ['a fence interrupts a paragraph', 'a\n```ts\nx\n\n# y\n```\nb', ['a', 'x\n\n# y', 'b']],
  ['a shorter fence does not close', '````md\n```\nx\n```\n````\nb', ['```\nx\n```', 'b']],
  ['code that is still being written', 'a\n~~~py\nx =', ['a', 'x =']],
  ['a heading begins a block', 'a\n# b\nc', ['a', '# b\nc']],
  [
    'a list of any number begins below a heading',
    '## a\n10. b\n\n    c\n11. d',
    ['## a\n10. b\n\n    c\n11. d'],
  ],
  ['markup goes on past blank lines', '<!-- a\n\n# b\n-->\n\nc', ['<!-- a\n\n# b\n-->', 'c']],
  ['indented code keeps its blank lines', '    a\n\n    b\n\nc', ['a\n\n    b', 'c']],
  [
    'a note has no marks, and ends where its text does',
    'a\n[^1]: b\nc\n\n    d\n[^2]: e\n- f\n  [^3]: g\n\nh',
    ['a', 'b\nc\n\nd', 'e', '- f\n  [^3]: g', 'h'],
  ],
  ['carriage returns', '```js\r\nx\r\n```\r\nb', ['x', 'b']],
])('%s', (_name, text, expected) => expect(texts(text)).toEqual(expected))

test.each([
  ['a dialogue', '[Anna]: Hello, how are you?\n\n[Ben]: Fine, thanks.', ''],
  ['a list of sources', 'Sources\n[1]: https://a.b', ''],
  ['an address below its name', '[docs]:\n  https://a.b\n  "x y"\nc', '[docs]: https://a.b "x y"\n'],
  ['one in a quote, and one in a list', '> [a]: /b\n\n- [c]: /d\n', '[a]: /b\n[c]: /d\n'],
])('where links lead is told by %s', (_name, text, definitions) => {
  // "End" has no line end yet, so the block before it is still open, and its definitions are read
  // from its whole lines. The next check does the same without the blank line and the text behind
  // it.
  expect(createBlockSplitter()(`${text}\n\nEnd`).definitions).toBe(definitions)
  expect(createBlockSplitter()(`${text}\n`).definitions).toBe(definitions)
})

test('however the text arrives, the blocks are the same, and finished ones are never made again', () => {
  const paragraph = lines(
    'b [x][^1]',
    '',
    '[^1]: n',
    '',
    '```ts',
    'c',
    '',
    '```',
    '- d',
    '',
    '  e',
    '',
    '# f',
  )
  const text = lines(paragraph.repeat(20), '[x]: https://a.b', '', 'g')
  const splitter = createBlockSplitter()
  let finished: AnswerBlock[] = []
  for (let length = 1; length <= text.length; length++) {
    const blocks = splitter(text.slice(0, length)).parts.flat()
    // Compares with ===, since equal copies would still be drawn again.
    expect(finished.every((block, index) => block === blocks[index])).toBe(true)
    // The last two blocks are left out: the open block and a last line that seems to begin another
    // are both built anew on each call.
    finished = blocks.slice(0, -2)
  }
  expect(splitter(text)).toEqual(createBlockSplitter()(text))
  expect(splitter(text).definitions).toBe('[x]: https://a.b\n')
  // This text does not go on from the one before, so the splitter starts afresh and nothing of the
  // old text may remain.
  expect(splitter('else').parts).toEqual([[{ kind: 'markdown', text: 'else' }]])
})

test('what grows without an end is cut where it can be', () => {
  const table = lines(
    '| n | m |',
    '|---|---|',
    ...Array.from({ length: 900 }, (_, row) => `| ${row} | text |`),
  )
  const tables = split(table)
  // The table has about 13,400 letters and is cut at the first row that begins more than 6,000
  // letters into a block, which makes three blocks. Each later one repeats the head and its rule,
  // or it would not parse as a table.
  expect(tables.length).toBeGreaterThan(2)
  expect(tables.every((block) => block.text.startsWith('| n | m |\n|---|---|\n| '))).toBe(true)
  const list = split(lines(...Array.from({ length: 900 }, (_, item) => `${item + 1}. an item`)))
  expect(list.slice(1).every((block) => block.isContinued && /^\d+\./.test(block.text))).toBe(true)
  // The length is checked where a line begins, so a block may pass 6,000 by one line and the
  // repeated head. This also proves that the list was cut at all: with a single block, the check
  // of the later ones would pass on an empty list.
  expect(Math.max(...[...tables, ...list].map((block) => block.text.length))).toBeLessThan(6_100)
})
