/**
 * Cleans a drawing before it goes into the page, which has access to the host. The renderer escapes what it is given, but
 * here it is made sure of once more: no links, no HTML, nothing loaded from elsewhere.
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
  // Takes out addresses within styles and attributes. Those that point into the drawing stay, such as the heads of arrows.
  return clean.replace(/url\((?!\s*["']?(?:&quot;)?#)[^)]*\)?/gi, 'none').replace(/@import[^;}]*/gi, '')
}
