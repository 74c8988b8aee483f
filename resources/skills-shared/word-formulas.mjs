/** Formulas of Word documents in one line, as one types them: "(a+b)/2", "x^2", "√(n)". */
import { find, findAll, get, isNamed, localName, textOf } from './xml.mjs'

/**
 * Joins the parts in their order; `writePart` calls it again for what they hold. A fraction
 * followed by the run "c" gives "a/b c", while "x^2" followed by "+1" gets no blank.
 */
export function writeFormula(element) {
  const parts = element.children.filter((child) => typeof child === 'object')
  return parts.reduce((text, part, index) => {
    const next = writePart(part)
    // Without a blank, what follows a fraction or a power would seem to belong to it.
    const isApart =
      index && !isNamed(parts[index - 1], 'r') && /^[\p{L}\p{N}(]/u.test(next) && /\S$/.test(text)
    return `${text}${isApart ? ' ' : ''}${next}`
  }, '')
}

function writePart(part) {
  const name = localName(part)
  // A missing child gives an empty text instead of an error.
  const inner = (name) => writeFormula(find(part, name) ?? { children: [] })
  // Only a missing setting gets the fallback: an empty one stays empty, so a bracket can be left
  // out on one side.
  const settings = (name, fallback) => get(find(part, `${name}Pr`, name), 'val') ?? fallback
  // Without content, the sign falls away, too, so one line below serves powers, indices and both:
  // "x^2", "x_i", "x_i^2".
  const raised = () => (inner('sup') ? `^${group(inner('sup'))}` : '')
  const lowered = () => (inner('sub') ? `_${group(inner('sub'))}` : '')
  switch (name) {
    case 'r':
      return findAll(part, 't').map(textOf).join('')
    case 'f':
      return `${group(inner('num'))}/${group(inner('den'))}`
    case 'sSup':
    case 'sSub':
    case 'sSubSup':
      return `${group(inner('e'))}${lowered()}${raised()}`
    case 'sPre':
      return `${lowered()}${raised()}${inner('e')}`
    case 'rad':
      return `${inner('deg')}√(${inner('e')})`
    case 'nary':
      return `${settings('chr', '∫')}${lowered()}${raised()} ${inner('e')}`
    case 'func':
      return `${inner('fName')} ${inner('e')}`
    case 'limLow':
      return `${inner('e')}_${group(inner('lim'))}`
    case 'limUpp':
      return `${inner('e')}^${group(inner('lim'))}`
    case 'd': {
      const parts = findAll(part, 'e').map(writeFormula)
      return settings('begChr', '(') + parts.join(settings('sepChr', '|')) + settings('endChr', ')')
    }
    case 'm':
      // Semicolons part the rows and commas the cells: "[a, b; c, d]".
      return `[${findAll(part, 'mr').map(writeCells).join('; ')}]`
    case 'eqArr':
      return findAll(part, 'e').map(writeFormula).join('; ')
    default:
      // Settings hold nothing to show. Any other element is taken as a wrapper, so the parts
      // inside it are written and not lost.
      return isNamed(part, 'rPr') || name.endsWith('Pr') ? '' : writeFormula(part)
  }
}

const writeCells = (row) => findAll(row, 'e').map(writeFormula).join(', ')

/** A single name or number needs no brackets. */
const group = (text) => (/^[\p{L}\p{N}.,]*$/u.test(text) ? text : `(${text})`)
