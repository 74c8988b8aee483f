/*
 * Serves the catalogue as JSON: a page of the whole list when the query has neither words nor an
 * owner, and otherwise the result of a search.
 */
import { findSkills, readPage } from '#site/lib/catalogue.ts'
import { parseQuery } from '#site/lib/catalogue-addresses.ts'

export async function GET(request: Request) {
  const query = parseQuery(new URL(request.url).searchParams)
  const isWhole = !query.q && !query.owner
  try {
    const page = await (isWhole ? readPage(query.page) : findSkills(query))
    return Response.json(page, { headers: { 'Cache-Control': 'public, max-age=3600' } })
  } catch (error) {
    // Without a search, whatever makes `readPage` fail counts as a page that does not exist, and
    // is not logged.
    if (isWhole) return Response.json({ error: 'Page not found' }, { status: 404 })
    console.error('[Skills API] Failed to load the catalogue:', error)
    return Response.json({ error: 'Failed to load skills' }, { status: 500 })
  }
}
