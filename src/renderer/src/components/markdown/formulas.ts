/**
 * Formulas are not drawn. Read as Markdown they would also lose signs, such as "\{" and the lines in "x_{1} + y_{1}", so
 * they show as code, just as their model wrote them: "$x^2$", "$$…$$", "\(…\)" and "\[…\]".
 */
import type { Options } from 'mdast-util-from-markdown'

type Syntax = Exclude<NonNullable<Options['extensions']>[number], unknown[]>
type Compiler = Exclude<NonNullable<Options['mdastExtensions']>[number], unknown[]>
type Construct = Exclude<NonNullable<Syntax['text']>[number], unknown[] | undefined>
type State = ReturnType<Construct['tokenize']>

/** The types know the tokens of the parser alone. */
const TOKEN = 'formula' as 'data'
const CLOSING: Record<string, string> = { $$: '$$', '\\(': '\\)', '\\[': '\\]' }
/** What a price or the name of a variable has not. */
const SIGNS = /[\\^_{=]/
const WORD = /[a-z\d$]/i

/** Line ends and tabs are numbers below 0. */
const signOf = (code: number | null) =>
  code === null || code < -2 ? '\n' : code < 0 ? ' ' : String.fromCodePoint(code)

const formula: Construct = {
  name: 'formula',
  // "5$ or 10$" are prices.
  previous: (code) => !WORD.test(signOf(code)),
  tokenize(effects, ok, nok) {
    let text = ''
    const goOn: State = (code) => {
      const next = signOf(code)
      if (isWhole(text, next)) {
        effects.exit(TOKEN)
        return ok(code)
      }
      if (code === null || !isOpen(text, next)) return nok(code)
      text += next
      // The parser wants to see these even here.
      if (next === '\n') effects.enter('lineEnding')
      effects.consume(code)
      if (next === '\n') effects.exit('lineEnding')
      return goOn
    }
    return (code) => {
      effects.enter(TOKEN)
      return goOn(code)
    }
  },
}

function isWhole(text: string, next: string): boolean {
  const closing = CLOSING[text.slice(0, 2)] ?? '$'
  if (!text.endsWith(closing) || text.length <= 2 * closing.length) return false
  const isFormula = SIGNS.test(contentOf(text)) || /^\$[a-z]\$$/i.test(text)
  return isFormula && (closing !== '$' || !(/\s\$$/.test(text) || WORD.test(next)))
}

/** Each mark that does not fit ends the search, which would else go through the whole text from each of them. */
function isOpen(text: string, next: string): boolean {
  if (text.length < 2) return text !== '$' || !/\s/.test(next)
  const opening = text.slice(0, 2)
  const closing = CLOSING[opening]
  if (opening[0] === '\\') return closing !== undefined && (text.length === 2 || !text.endsWith(opening))
  const isMark = text.length > 2 && /[^\\]\$$/.test(text)
  return closing ? !isMark || next === '$' : !isMark && next !== '\n'
}

const contentOf = (text: string) => text.replace(/^(?:\$\$?|\\.)\s*|\s*(?:\$\$?|\\.)$/g, '')

const syntax: Syntax = { text: { [0x24]: formula, [0x5c]: formula } }
const compiler: Compiler = {
  enter: {
    [TOKEN](token) {
      this.enter({ type: 'inlineCode', value: contentOf(this.sliceSerialize(token)) }, token)
    },
  },
  exit: {
    [TOKEN](token) {
      this.exit(token)
    },
  },
}

interface Extensions {
  micromarkExtensions?: Syntax[]
  fromMarkdownExtensions?: Compiler[]
}

/** For `remarkPlugins`. */
export function readFormulas(this: { data(): object }): void {
  const data: Extensions = this.data()
  data.micromarkExtensions = [...(data.micromarkExtensions ?? []), syntax]
  data.fromMarkdownExtensions = [...(data.fromMarkdownExtensions ?? []), compiler]
}
