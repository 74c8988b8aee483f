/**
 * Cleans the markup of a document before it goes into the page, which has access to the host. What is left is formatted text
 * and the pictures that the document brings along: no scripts, no styles, and no names by which it could pass for a control.
 */
import createDOMPurify from 'dompurify'
import { texts } from '../../../locales/texts.ts'

const purify = createDOMPurify(window)

const TAGS = `a p br strong b em i u s sub sup h1 h2 h3 h4 h5 h6 ul ol li table thead tbody tr th td img pre code
  blockquote hr dl dt dd bdi header footer`

/** The cleaning puts this before every `id` of a document. */
export const PLACE_PREFIX = 'user-content-'

export function cleanDocument(html: string): string {
  const body = purify.sanitize(html, {
    RETURN_DOM: true,
    ALLOWED_TAGS: TAGS.split(/\s+/),
    ALLOWED_ATTR: ['id', 'href', 'src', 'alt', 'colspan', 'rowspan'],
    // Links to notes need the ids of a document, which get a prefix that no control has.
    SANITIZE_NAMED_PROPS: true,
    ALLOW_DATA_ATTR: false,
    ALLOW_ARIA_ATTR: false,
  })
  if (!body) return ''
  // Arabic and Hebrew begin at the right.
  for (const part of body.children) part.setAttribute('dir', 'auto')
  // Drawings of other programs, such as WMF, come without an address.
  for (const picture of body.querySelectorAll<HTMLImageElement>('img:not([src])')) {
    const notice = document.createElement('span')
    notice.className = 'missing-picture'
    notice.textContent = texts.t('preview.picture.unknown', { ns: 'layout', name: picture.alt }).trim()
    picture.replaceWith(notice)
  }
  return body.innerHTML
}
