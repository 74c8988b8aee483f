/** In letters. A longer line was written for nobody to read, and would take long to finish. */
const LONGEST_LINE = 4_000

/**
 * The text of an answer up to the letter that its model is writing, with the last marks completed. Without their other
 * half they would show as letters for a moment, and the text would jump when it comes.
 */
export function finishMarkup(text: string): string {
  const start = text.lastIndexOf('\n') + 1
  if (text.length - start > LONGEST_LINE) return text
  const before = text.slice(0, start)
  // A fence is left out until there is code below it.
  const isFence = /^ *(?:`{3,}[^`]*|~{3,}.*)$/.test(text.slice(start))
  const line = isFence ? '' : finishLine(text.slice(start))
  // Marks alone may still become an entry of a list, code or a heading. They are left out until then: "-" would make a
  // heading of the text above.
  const isOpen = /^ *(?:[-+*=_~`>|]{1,2}|#{1,6}|\d{1,3}[.)]?) *$/.test(line)
  return before + finishTable(before, isOpen ? '' : line)
}

function finishLine(written: string): string {
  // Marks within finished code mean nothing, so the code is blanked out before marks are looked for.
  const masked = written.replace(/(?<!`)(`+)(?!`).*?(?<!`)\1(?!`)/g, (code) => ' '.repeat(code.length))
  const [code] = /`+/.exec(masked) ?? []
  if (code) return close(written, masked.indexOf(code), code)

  const line = withoutAddress(written, masked)
  const marks = withoutAddress(masked, masked)
  const strong = marks.lastIndexOf('**')
  // Behind a figure or a Latin letter, "**" is a power.
  const isOpen = marks.split('**').length % 2 === 0 && !/\w/.test(line[strong - 1] ?? '')
  return isOpen ? close(line, strong, '**') : line.replace(/(?<!\S)\*$/, '')
}

/** A link shows as its label, a picture once its address is there, and the mark of a note once something follows. */
function withoutAddress(line: string, masked: string): string {
  const [link = '', picture = '', label = ''] = /(!?)\[([^[\]]*)(?:\](?:\([^()]*)?)?$/.exec(masked) ?? []
  if (!link) return line
  const start = line.length - link.length
  return (
    line.slice(0, start) +
    (picture || label[0] === '^' ? '' : line.slice(start + 1, start + 1 + label.length))
  )
}

/** Closes a mark right behind the last letter: after a space, or after half of itself, it would close nothing. */
function close(line: string, start: number, mark: string): string {
  const marked = line.slice(start + mark.length).replace(/[\s*`]+$/, '')
  return line.slice(0, start) + (marked && mark + marked + mark)
}

const isRow = (line: string) => /^ {0,3}\|/.test(line)

/** Adds the line below the head of a table, so that it shows as a table from its first cell on. */
function finishTable(before: string, line: string): string {
  const [above = '', previous = ''] = before.split('\n').slice(-3, -1).reverse()
  if (isRow(above) && !isRow(previous) && /^[ |:-]*$/.test(line)) return ruleBelow(above)
  return isRow(line) && !isRow(above) ? `${line}\n${ruleBelow(line)}` : line
}

function ruleBelow(head: string): string {
  const cells = head
    .trim()
    .replace(/^\||\|$/g, '')
    .split(/(?<!\\)\|/)
  return `|${'-|'.repeat(cells.length)}`
}

/** Leaves out the beginning of the fence that ends the code: for a moment, it would show as one more line. */
export const finishCode = (code: string): string => code.replace(/(?:^|\n) *[`~]+$/, '')
