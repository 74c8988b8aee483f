import { createFromSource } from 'fumadocs-core/search/server'
import { source } from '#site/lib/source.ts'
import { splitWords } from '#site/lib/split-words.ts'

export const { GET } = createFromSource(source, {
  components: {
    tokenizer: { language: 'english', normalizationCache: new Map(), tokenize: splitWords },
  },
})
