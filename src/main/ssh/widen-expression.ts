/**
 * An expression as agents write it, in the form that every `grep` reads: it looks at bytes, ignores the capitals of English
 * and finds at least each line that the expression finds. What is too much is sorted out where the lines arrive.
 */
export function widenExpression(source: string): string {
  let at = 0
  return readAlternatives().text

  /** Up to the end of the group. What may be empty says so, since not every program reads an empty group. */
  function readAlternatives(): Part {
    const parts = [readSequence()]
    while (source[at] === '|') {
      at++
      parts.push(readSequence())
    }
    const texts = parts.flatMap(({ text }) => text || [])
    // One that is empty finds every line, whatever the others find.
    if (texts.length < parts.length) return EMPTY
    return { text: texts.join('|'), isOne: false }
  }

  function readSequence(): Part {
    let text = ''
    while (at < source.length && !'|)'.includes(source[at] ?? '')) text += readRepeated()
    return { text, isOne: false }
  }

  function readRepeated(): string {
    const part = readPart()
    const [repeated, count = ''] = source.slice(at).match(/^([*+?]|\{\d+(?:,\d*)?\})\??/) ?? []
    at += repeated?.length ?? 0
    if (!part.text || !repeated) return part.text
    if (part.each && /^[*+]$/.test(count)) return part.each + count
    const one = part.isOne ? part.text : `(${part.text})`
    // Long ones are not known everywhere, and those of longer parts take a lot of memory.
    const [, least = '', most] = count.match(/^\{(\d+)(?:,(\d*))?\}$/) ?? []
    if (!least) return one + count
    if (!part.isOne || Number(least) > MOST_REPEATED || Number(most) > MOST_REPEATED) {
      return one + (Number(least) ? '+' : '*')
    }
    return one + count
  }

  function readPart(): Part {
    const rest = source.slice(at)
    const [group] = rest.match(/^\((?:\?(?:<?[=!]|<[^>]+>|[a-z-]*:))?/) ?? []
    if (group) {
      at += group.length
      const inside = readAlternatives()
      at++
      // What stands before or behind a place is not looked at here.
      return /^\(\?<?[=!]/.test(group) || !inside.text ? EMPTY : { text: `(${inside.text})`, isOne: true }
    }
    const [token = ''] =
      rest.match(
        /^(?:\[(?:\\.|[^\]\\])*\]|\\(?:k<[^>]+>|x[\da-f]{2}|u[\da-f]{4}|c[a-z]|[1-9]\d*|.)|[\ud800-\udbff][\udc00-\udfff]|.)/is,
      ) ?? []
    at += token.length
    // Editors show neither the mark before a text nor the return behind a line.
    if (token === '^') return { text: '^(\ufeff)?', isOne: false }
    if (token === '$') return { text: '\r?$', isOne: false }
    if (/^\\b$/i.test(token)) return EMPTY
    if (/^\\(?:k<|[1-9])/.test(token)) return { text: '.*', isOne: false }
    return readLetter(token)
  }
}

interface Part {
  text: string
  /** Can be repeated as it is. */
  isOne: boolean
  /** For one letter in several bytes: any of them. */
  each?: string
}

const EMPTY: Part = { text: '', isOne: true }
const MOST_REPEATED = 100
const MOST_FORMS = 4

/** By trying which letters it finds: there are sixty ways to write a set of them. */
function readLetter(token: string): Part {
  if (/^[a-z\d _]$/i.test(token)) return { text: token, isOne: true }
  const expression = new RegExp(`^(?:${token})$`, 'i')
  const english = findLetters(expression, 1, 0x7f, 0x7f)
  const foreign = findLetters(expression, 0x80, 0xffff, MOST_FORMS + 1)
  // Whatever is not English has two bytes or three, and only what they are not can be said of them.
  if (foreign.length > MOST_FORMS) {
    const others = ENGLISH.filter((letter) => !english.includes(letter))
    const each = others.length ? writeSet(others, '^') : '.'
    return { text: `${each}{1,3}`, isOne: false, each }
  }
  const forms = [...(english.length ? [writeSet(english)] : []), ...foreign]
  if (forms.length > 1) return { text: `(${forms.join('|')})`, isOne: true }
  // A sign of two halves, such as an emoji, stands for itself.
  const [text = token.length === 2 && token[0] !== '\\' ? token : '.*'] = forms
  return { text, isOne: !foreign.length && forms.length > 0 }
}

function findLetters(expression: RegExp, from: number, to: number, most: number): string[] {
  const found: string[] = []
  for (let code = from; code <= to && found.length < most; code++) {
    const letter = String.fromCharCode(code)
    if (letter !== '\n' && expression.test(letter)) found.push(letter)
  }
  return found
}

const ENGLISH = findLetters(/^[\s\S]$/, 1, 0x7f, 0x7f)

/** In the one order in which no sign means anything else. */
function writeSet(letters: string[], not = ''): string {
  const [end, roof, dash] = [']', '^', '-'].map((letter) => (letters.includes(letter) ? letter : ''))
  const others = letters.filter((letter) => !']^-'.includes(letter)).join('')
  if (not || end || others) return `[${not}${end}${others}${roof}${dash}]`
  return dash ? `[${dash}${roof}]` : '\\^'
}
