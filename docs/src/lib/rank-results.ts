import type { SortedResult } from 'fumadocs-core/search'

/** Puts pages about the searched text before pages that only mention it. Each page is followed by the places found in it. */
export function rankResults(results: SortedResult[], query: string): SortedResult[] {
  const sought = query.trim().toLowerCase()
  const pages: SortedResult[][] = []
  for (const result of results) {
    if (result.type === 'page') pages.push([result])
    else pages.at(-1)?.push(result)
  }
  const weigh = (places: SortedResult[]) => {
    const saying = places.filter(({ content }) => content.toLowerCase().includes(sought))
    const has = (type: SortedResult['type']) => saying.some((place) => place.type === type)
    return (has('page') ? 100 : 0) + (has('heading') ? 50 : 0) + saying.length
  }
  return pages.sort((one, other) => weigh(other) - weigh(one)).flat()
}
