import { getLLMText, source } from '#site/lib/source.ts'

export const dynamic = 'force-static'

/** All that the pages say, for language models. */
export async function GET() {
  const texts = await Promise.all(source.getPages().map(getLLMText))
  return new Response(texts.join('\n\n'))
}
