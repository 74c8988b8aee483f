import { createFromSource } from 'fumadocs-core/search/server'
import { rankResults } from '#site/lib/rank-results.ts'
import { source } from '#site/lib/source.ts'
import { splitWords } from '#site/lib/split-words.ts'

const { search } = createFromSource(source, {
  buildIndex: ({ url, data }) => ({
    id: url,
    url,
    title: `${data.title} / ${data.english}`,
    description: data.description,
    structuredData: data.structuredData,
  }),
  components: {
    tokenizer: { language: 'english', normalizationCache: new Map(), tokenize: splitWords },
  },
})

/** More results than anybody reads are compared, so that the best page is among them, wherever its words stand. */
const MOST_COMPARED = 300
const MOST_SHOWN = 60

export async function GET(request: Request): Promise<Response> {
  const query = new URL(request.url).searchParams.get('query') ?? ''
  const found = query.trim() ? await search(query, { limit: MOST_COMPARED }) : []
  return Response.json(rankResults(found, query).slice(0, MOST_SHOWN))
}
