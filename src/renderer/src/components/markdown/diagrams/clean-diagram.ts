/**
 * A drawing goes into the page, whose address serves the host. Though the renderer escapes what it is given, it is
 * cleaned once more: no links, no markup of HTML, nothing loaded from elsewhere.
 */
import createDOMPurify from 'dompurify'

const purify = createDOMPurify(window)

export function cleanDiagram(svg: string): string {
  const clean = purify.sanitize(svg, {
    USE_PROFILES: { svg: true, svgFilters: true },
    // A link would lead the window itself away; its content stays.
    FORBID_TAGS: ['a', 'image', 'foreignObject'],
    FORBID_ATTR: ['href', 'xlink:href'],
  })
  // Within styles and attributes: what points into the drawing stays, such as the heads of arrows.
  return clean.replace(/url\((?!\s*["']?(?:&quot;)?#)[^)]*\)?/gi, 'none').replace(/@import[^;}]*/gi, '')
}
