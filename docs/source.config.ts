import { remarkMdxMermaid } from 'fumadocs-core/mdx-plugins/remark-mdx-mermaid'
import { remarkStructureDefaultOptions } from 'fumadocs-core/mdx-plugins/remark-structure'
import { metaSchema, pageSchema } from 'fumadocs-core/source/schema'
import { defineConfig, defineDocs } from 'fumadocs-mdx/config'
import { z } from 'zod'
import { codeTheme } from './src/lib/code-theme.ts'

export const docs = defineDocs({
  dir: 'docs',
  docs: {
    // The English title stands behind the Chinese one, once.
    schema: pageSchema.extend({ description: z.string(), english: z.string() }),
    postprocess: { includeProcessedMarkdown: { headingIds: false } },
  },
  meta: { schema: metaSchema },
})

export default defineConfig({
  mdxOptions: {
    remarkPlugins: [remarkMdxMermaid],
    // Commands and examples are sought, too. What has a title is a whole program, or said in a chat.
    remarkStructureOptions: {
      types: (node) =>
        node.type === 'code' ? !node.meta : remarkStructureDefaultOptions.types.includes(node.type),
    },
    // Their size is known before they are there, so that no text jumps.
    remarkImageOptions: { useImport: false, external: false },
    rehypeCodeOptions: {
      ...codeTheme,
      icon: false,
      // Told by the head of each block.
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
