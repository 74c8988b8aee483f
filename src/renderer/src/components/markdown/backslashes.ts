import type { Options } from 'mdast-util-from-markdown'

type Compiler = Exclude<NonNullable<Options['mdastExtensions']>[number], unknown[]>

/**
 * Keeps the backslash of signs such as "\{" and "\,". They need none in Markdown, but in formulas, which show as text, it
 * has a meaning.
 */
const compiler: Compiler = {
  enter: {
    characterEscapeValue(token) {
      const text = this.stack.at(-1)
      if (text?.type === 'text' && /[{},;]/.test(this.sliceSerialize(token))) text.value += '\\'
    },
  },
}

/** A plugin for `remarkPlugins`. */
export function keepBackslashes(this: { data(): object }): void {
  const data: { fromMarkdownExtensions?: Compiler[] } = this.data()
  data.fromMarkdownExtensions = [...(data.fromMarkdownExtensions ?? []), compiler]
}
