/**
 * Builds one flat list of CSS property names from three sources: the space-separated groups, the
 * names made for each side, and the corner radii. For `top` the sides yield `top`, `margin-top`,
 * `padding-top`, `border-top-width`, `border-top-style` and `border-top-color`, which makes 24
 * names for four sides. The groups are split at every single space, so a doubled or trailing space
 * would put an empty name into the list.
 */
const SIDES = ['top', 'right', 'bottom', 'left']
/**
 * Vertical part first, as CSS spells it: `top-left` becomes `border-top-left-radius`.
 */
const CORNERS = ['top-left', 'top-right', 'bottom-right', 'bottom-left']

/** All that a conversation looks by. An element has five times as many, and copying them is what takes the time. */
export const drawnProperties = [
  'display position z-index float box-sizing width height min-width min-height max-width max-height aspect-ratio',
  'overflow-x overflow-y visibility opacity transform translate rotate scale transform-origin clip-path object-fit',
  'color background-color background-image background-position-x background-position-y background-size',
  'background-repeat background-clip box-shadow outline-width outline-style outline-color color-scheme',
  'font-family font-size font-weight font-style font-variant-numeric font-feature-settings line-height letter-spacing',
  'text-align text-transform text-indent text-overflow text-decoration-line text-decoration-style',
  'text-decoration-color text-underline-offset white-space-collapse text-wrap-mode word-break overflow-wrap tab-size',
  'vertical-align list-style-type list-style-position table-layout border-collapse border-spacing content',
  'flex-direction flex-wrap flex-grow flex-shrink flex-basis order row-gap column-gap align-items align-self',
  'align-content justify-content justify-items justify-self grid-template-columns grid-template-rows',
  'grid-column-start grid-column-end grid-row-start grid-row-end grid-auto-flow',
  'fill stroke stroke-width stroke-linecap stroke-linejoin stroke-dasharray stroke-dashoffset',
]
  .flatMap((names) => names.split(' '))
  .concat(
    SIDES.flatMap((side) => [
      side,
      `margin-${side}`,
      `padding-${side}`,
      ...['width', 'style', 'color'].map((part) => `border-${side}-${part}`),
    ]),
    CORNERS.map((corner) => `border-${corner}-radius`),
  )
