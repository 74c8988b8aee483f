import type { Options } from 'mdast-util-from-markdown'

type Compiler = Exclude<NonNullable<Options['mdastExtensions']>[number], unknown[]>

/** Formulas show as text. In theirs, "\{" and "\," would lose a backslash that these signs need nowhere in Markdown. */
const compiler: Compiler = {
  enter: {
    characterEscapeValue(token) {
      const text = this.stack.at(-1)
      if (text?.type === 'text' && /[{},;]/.test(this.sliceSerialize(token))) text.value += '\\'
    },
  },
}

/** For `remarkPlugins`. */
export function keepBackslashes(this: { data(): object }): void {
  const data: { fromMarkdownExtensions?: Compiler[] } = this.data()
  data.fromMarkdownExtensions = [...(data.fromMarkdownExtensions ?? []), compiler]
}
