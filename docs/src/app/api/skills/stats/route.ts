/*
 * Reports the downloads of the skills, the figures by category and the sum of all downloads, as
 * the counter has them when the request arrives.
 */
import { getCategoryStats, getSkillsDownloads } from '#site/lib/download-counter.ts'

/**
 * Keeps the counts from being fixed at build time. A cache may still repeat an answer for five
 * minutes.
 */
export const dynamic = 'force-dynamic'

export function GET() {
  try {
    const downloads = getSkillsDownloads()
    const totalDownloads = downloads.reduce((sum, { downloadCount }) => sum + downloadCount, 0)
    return Response.json(
      { downloads, categoryStats: getCategoryStats(), totalDownloads },
      { headers: { 'Cache-Control': 'public, max-age=300' } },
    )
  } catch (error) {
    console.error('[Skills API] Failed to read the counts:', error)
    const detail = error instanceof Error ? error.message : 'Unknown error'
    return Response.json({ error: 'Failed to fetch stats', detail }, { status: 500 })
  }
}
