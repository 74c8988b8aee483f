/**
 * A document's markup goes into the page, whose address serves the host. What is left of it is text in its form,
 * and the pictures that it brings along: no scripts, no styles, and no names by which it could pass for a control.
 */
import createDOMPurify from 'dompurify'

const purify = createDOMPurify(window)

const TAGS = `a p br strong b em i u s sub sup h1 h2 h3 h4 h5 h6 ul ol li table thead tbody tr th td img pre code
  blockquote hr dl dt dd`

/** What the names of its places begin with. */
export const PLACE_PREFIX = 'user-content-'

export function cleanDocument(html: string): string {
  return purify.sanitize(html, {
    ALLOWED_TAGS: TAGS.split(/\s+/),
    ALLOWED_ATTR: ['id', 'href', 'src', 'alt', 'colspan', 'rowspan'],
    // Notes are found by their names, which get a beginning that no control has.
    SANITIZE_NAMED_PROPS: true,
    ALLOW_DATA_ATTR: false,
    ALLOW_ARIA_ATTR: false,
  })
}
