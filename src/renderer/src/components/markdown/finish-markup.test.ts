/*
 * Checks how the end of a half-written answer is completed for display. Each row is a name, the
 * text so far and the exact text expected, so a stray space or line end fails too.
 */
import { expect, test } from 'vitest'
import { finishCode, finishMarkup } from './finish-markup.ts'

// In "a **b " the space goes before the mark is closed, which gives "a **b**"; "2**3 is" stays, as
// a figure stands before the mark. The row of dashes stays because two rows are above it: right
// below a lone head, it would be replaced by a rule.
test.each([
  ['bold that has begun', 'a **b', 'a **b**'],
  ['bold behind a space', 'a **b ', 'a **b**'],
  ['half of its end', 'a **b*', 'a **b**'],
  ['only its beginning', 'a **', 'a '],
  ['half of its beginning', 'a *', 'a '],
  ['within Chinese', '这是**重要', '这是**重要**'],
  ['a power', '2**3 is', '2**3 is'],
  ['bold that has ended', '**a** b', '**a** b'],
  ['code', 'run `npm te', 'run `npm te`'],
  ['marks within finished code', '`a ** b` c', '`a ** b` c'],
  ['code that holds a backtick', 'a ``b ` c', 'a ``b ` c``'],
  ['the address of a link', 'see [the docs](https://exa', 'see the docs'],
  ['its whole label', 'see [the docs]', 'see the docs'],
  ['a link within bold', '**see [the do', '**see the do**'],
  ['a link that is code', 'see [`a[0]`](https://exa', 'see `a[0]`'],
  ['brackets within code', 'see `a[0]', 'see `a[0]`'],
  ['a picture', 'a ![chart](https://exa', 'a '],
  ['a whole link', 'see [a](b) now', 'see [a](b) now'],
  ['the bullet below a text', 'These:\n- ', 'These:\n'],
  ['the first bold in an entry', '- a\n- **', '- a\n'],
  ['the beginning of a fence', 'a\n``', 'a\n'],
  ['a fence with its language', 'a\n```ty', 'a\n'],
  ['the head of a table', '| a | b', '| a | b\n|-|-|'],
  ['the whole head', '| a | b |\n', '| a | b |\n|-|-|'],
  ['the line below it', '| a | b |\n|--', '| a | b |\n|-|-|'],
  ['a row', '| a |\n|---|\n| **c', '| a |\n|---|\n| **c**'],
  ['a row of dashes', '| a |\n|---|\n| - | ', '| a |\n|---|\n| - | '],
  ['lines above', '**a\nb', '**a\nb'],
])('%s', (_name, text, expected) => expect(finishMarkup(text)).toBe(expected))

// A last line goes only when it holds nothing but fence signs, along with the line end before it.
// A letter behind them, as in "`b", keeps it.
test.each([
  ['half of its fence', 'a = `b`\n``', 'a = `b`'],
  ['a line that goes on', 'a\n`b', 'a\n`b'],
])('code with %s', (_name, code, expected) => expect(finishCode(code)).toBe(expected))
