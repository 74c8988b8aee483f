import { metaSchema, pageSchema } from 'fumadocs-core/source/schema'
import { defineConfig, defineDocs } from 'fumadocs-mdx/config'
import { z } from 'zod'

export const docs = defineDocs({
  dir: 'docs',
  docs: {
    // The English title stands behind the Chinese one, once.
    schema: pageSchema.extend({ description: z.string(), english: z.string() }),
    postprocess: { includeProcessedMarkdown: { headingIds: false } },
  },
  meta: { schema: metaSchema },
})

export default defineConfig()
