/** The colours of GraphQL, which the editor's list of languages lacks. */
import { LanguageSupport, StreamLanguage } from '@codemirror/language'

/**
 * Anchored at both ends, so that "typeName" does not count as "type".
 */
const KEYWORDS =
  /^(?:directive|enum|extend|false|fragment|implements|input|interface|mutation|null|on|query|repeatable|scalar|schema|subscription|true|type|union)$/

/** The kinds of words, each with what it looks like. */
const KINDS: [name: string, pattern: RegExp][] = [
  ['comment', /^#.*/],
  ['string', /^"(?:[^"\\]|\\.)*"?/],
  ['number', /^-?\d[\d.eE+-]*/],
]

export const graphql = new LanguageSupport(
  StreamLanguage.define({
    startState: () => ({ isDescription: false }),
    // Triple quotes are tried first, since the string pattern would take two of them as an empty
    // string. The state outlives the line, which keeps descriptions of several lines in one
    // colour.
    token(stream, state) {
      if (stream.match('"""')) state.isDescription = !state.isDescription
      else if (state.isDescription) stream.match(/^(?:(?!""").)+/)
      else {
        const kind = KINDS.find(([, pattern]) => stream.match(pattern))
        if (kind) return kind[0]
        const [word] = (stream.match(/^\w+/) as RegExpMatchArray | null) ?? []
        // Brackets, spaces and the like: the stream has to move on with each token, or the parser
        // throws.
        if (!word) stream.next()
        return KEYWORDS.test(word ?? '') ? 'keyword' : /^[A-Z]/.test(word ?? '') ? 'typeName' : null
      }
      return 'string'
    },
  }),
)
