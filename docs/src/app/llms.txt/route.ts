import { source } from '#site/lib/source.ts'

export const dynamic = 'force-static'

/** Every page with its address, for language models. */
export function GET() {
  const pages = source.getPages().map(({ url, data }) => `- [${data.title}](${url}): ${data.description}`)
  return new Response(['# Documentation', '', ...pages].join('\n'))
}
