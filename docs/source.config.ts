import { remarkMdxMermaid } from 'fumadocs-core/mdx-plugins/remark-mdx-mermaid'
import { remarkStructureDefaultOptions } from 'fumadocs-core/mdx-plugins/remark-structure'
import { metaSchema, pageSchema } from 'fumadocs-core/source/schema'
import { defineConfig, defineDocs } from 'fumadocs-mdx/config'
import { z } from 'zod'
import { codeTheme } from './src/lib/code-theme.ts'

export const docs = defineDocs({
  dir: 'docs',
  docs: {
    // `english` is the title in English. Pages show it behind their Chinese title, unless both are the same.
    schema: pageSchema.extend({ description: z.string(), english: z.string() }),
    postprocess: { includeProcessedMarkdown: { headingIds: false } },
  },
  meta: { schema: metaSchema },
})

export default defineConfig({
  mdxOptions: {
    remarkPlugins: [remarkMdxMermaid],
    // The search also covers commands and short examples. Code with a title is left out: it is a whole program, or something
    // said in a chat.
    remarkStructureOptions: {
      types: (node) =>
        node.type === 'code' ? !node.meta : remarkStructureDefaultOptions.types.includes(node.type),
    },
    // Pictures get their size while the site is built, so that no text jumps when they load.
    remarkImageOptions: { useImport: false, external: false },
    rehypeCodeOptions: {
      ...codeTheme,
      icon: false,
      // The head of each block of code shows its language.
      transformers: [
        {
          pre(node) {
            node.properties['data-language'] = this.options.lang
          },
        },
      ],
    },
  },
})
