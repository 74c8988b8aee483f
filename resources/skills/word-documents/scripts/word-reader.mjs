/** Turns the text of a Word document into Markdown. */
import { basename, join } from 'node:path'
import { find, findAll, findDeep, get, isNamed, textOf } from './shared/xml.mjs'
import { createNumbers } from './word-numbers.mjs'

/**
 * Notes and list counts live as long as the reader and grow while it reads, so the text must be
 * read once and in the order of the document.
 */
export function createReader(office, { changes: showsChanges, pictures, hasNumbers = true }) {
  const main = office.main
  const partOf = (type) => office.relations(main).find((relation) => relation.type === type)?.target
  // A document need not have every part, such as one for numbering: then the tree is undefined.
  const treeOf = (type) => {
    const part = partOf(type)
    return part && office.has(part) ? office.tree(part) : undefined
  }
  const styles = new Map(findAll(treeOf('styles'), 'style').map((style) => [get(style, 'styleId'), style]))
  const numberOf = createNumbers(treeOf('numbering'))
  const notes = []

  /** Along the styles that a style is based on. */
  const inherit = (id, look) => {
    // The limit ends the search when styles are based on each other in a circle. The first style
    // with an answer wins, so a nearer style overrides its base.
    for (let count = 0; id && count < 20; count += 1) {
      const style = styles.get(id)
      const found = style && look(style)
      if (found !== undefined) return found
      id = get(find(style, 'basedOn'), 'val')
    }
    return undefined
  }

  // Answers the Markdown level from 1 to 6, or undefined for ordinary text. What the paragraph
  // itself sets goes before its style, and a style's name goes before its outline level.
  const levelOf = (settings) => {
    const own = get(find(settings, 'outlineLvl'), 'val')
    const level =
      own ??
      inherit(get(find(settings, 'pStyle'), 'val'), (style) => {
        const name = get(find(style, 'name'), 'val')?.toLowerCase() ?? ''
        if (name === 'title') return '0'
        const heading = name.match(/^heading (\d)/)
        // "heading 2" gives "1", since outline levels count from zero; the return below adds the
        // one again.
        return heading ? String(heading[1] - 1) : get(find(style, 'pPr', 'outlineLvl'), 'val')
      })
    // Outline level 9 means body text and gives no heading. Levels 6 to 8 are all written as 6,
    // the deepest that Markdown has.
    return level !== undefined && Number(level) < 9 ? Math.min(6, Number(level) + 1) : undefined
  }

  /** Undefined for what stands in no list. */
  const listOf = (settings) => {
    const own = find(settings, 'numPr')
    const inherited =
      own ?? inherit(get(find(settings, 'pStyle'), 'val'), (style) => find(style, 'pPr', 'numPr'))
    const id = get(find(inherited, 'numId'), 'val')
    // A numId of 0 takes a paragraph out of the list that its style would put it in. That works
    // because the paragraph's own numPr is looked at before the style's.
    if (!id || id === '0') return undefined
    const level = Number(get(find(inherited, 'ilvl'), 'val') ?? 0)
    // Asking for the label moves the count on, so this may happen only once for each paragraph.
    return { level, label: numberOf(id, level) }
  }

  const isOn = (settings, name) => {
    const found = find(settings, name)
    // A mark that is present without a value is on: `<w:b/>` is bold, while a value of "0" turns
    // it off.
    return found !== undefined && !['0', 'false', 'none'].includes(get(found, 'val'))
  }

  /** The pieces of a paragraph with their marks; neighbours with the same ones are joined. */
  function inline(element, part, isDeleted = false) {
    // Word often splits a word into several runs. Joined, two bold ones give "**ab**" and not
    // "**a****b**".
    const pieces = []
    // Stands outside of runText, because the beginning of a field, its instruction and its result
    // usually lie in different runs.
    let inField = false
    const add = (text, marks = '') => {
      if (!text) return
      if (pieces.at(-1)?.marks === marks) pieces.at(-1).text += text
      else pieces.push({ text, marks })
    }
    // Goes through what may stand around runs. "deleted" is only handed on, down to the inline
    // call of a hyperlink.
    const walk = (parent, deleted) => {
      for (const child of parent.children) {
        if (typeof child === 'string') continue
        const name = child.name.slice(child.name.indexOf(':') + 1)
        if (name === 'ins' || name === 'moveTo') {
          if (showsChanges) add('{+')
          walk(child, deleted)
          if (showsChanges) add('+}')
        } else if (name === 'del' || name === 'moveFrom') {
          // Without shown changes the text reads as if all of them were accepted: insertions stay
          // without signs, deletions vanish.
          if (!showsChanges) continue
          add('{-')
          walk(child, true)
          add('-}')
        } else if (name === 'hyperlink') {
          const id = get(child, 'id')
          const target = id && office.relations(part).find((relation) => relation.id === id)?.target
          // A call of its own closes the marks inside the square brackets, as in
          // "[**name**](target)".
          const text = inline(child, part, deleted)
          add(target ? `[${text}](${target})` : text)
        } else if (name === 'r') runText(child)
        else if (name === 'AlternateContent')
          walk({ children: [find(child, 'Choice')].filter(Boolean) }, deleted)
        else if (!['pPr', 'rPr', 'sdtPr', 'tbl'].includes(name)) walk(child, deleted)
      }
    }
    const runText = (run) => {
      const settings = find(run, 'rPr')
      // Hidden text is left out, together with pictures and notes in the same run.
      if (isOn(settings, 'vanish')) return
      const marks = [
        isOn(settings, 'b') && '**',
        isOn(settings, 'i') && '*',
        isOn(settings, 'strike') && '~~',
      ]
        .filter(Boolean)
        .join('')
      for (const child of run.children) {
        // Children that are plain strings have no name, and so match none of the cases below.
        const name = child.name?.slice(child.name.indexOf(':') + 1)
        // The text between these two is what makes a field, not what it shows.
        if (name === 'fldChar') inField = get(child, 'fldCharType') === 'begin'
        else if (inField) continue
        else if (name === 't' || name === 'delText') add(textOf(child), marks)
        else if (name === 'tab') add('\t')
        else if (name === 'br' || name === 'cr') add(get(child, 'type') === 'page' ? '' : '<br>')
        else if (name === 'noBreakHyphen') add('-', marks)
        else if (name === 'sym') add('•')
        else if (name === 'footnoteReference' || name === 'endnoteReference')
          add(note(name.replace('Reference', 's'), get(child, 'id')))
        else if (name === 'commentReference') add(note('comments', get(child, 'id')))
        else if (name === 'drawing' || name === 'pict' || name === 'object') add(drawing(child, part))
        else if (name === 'AlternateContent') add(drawing(find(child, 'Choice') ?? child, part))
      }
    }
    walk(element, isDeleted)
    return pieces.map(({ text, marks }) => decorate(text, marks)).join('')
  }

  const drawing = (element, part) => {
    // Newer drawings name their picture in "blip", the older VML ones in "imagedata".
    const [blip] = [...findDeep(element, 'blip'), ...findDeep(element, 'imagedata')]
    const id = get(blip, 'embed') ?? get(blip, 'id') ?? get(blip, 'link')
    const target = id && office.relations(part).find((relation) => relation.id === id)?.target
    const [label] = findDeep(element, 'docPr')
    const boxes = [...findDeep(element, 'txbxContent')].slice(0, 1)
    const text = boxes
      .map((box) => ` [Text box: ${blocks(box, part).trim().replace(/\n+/g, '<br>')}] `)
      .join('')
    if (!target) return text
    // On Windows join writes backslashes, which Markdown would take for escapes.
    const place = pictures ? join(pictures, basename(target)).replaceAll('\\', '/') : basename(target)
    // Line breaks and square brackets in the description would end the label too early, so they
    // become blanks.
    return `![${(get(label, 'descr') ?? '').replace(/[\n[\]]/g, ' ')}](${place})${text}`
  }

  const note = (type, id) => {
    const part = partOf(type)
    // An entry is named like its part without the "s": "footnotes" holds "footnote".
    const entry = part && findAll(office.tree(part), type.slice(0, -1)).find((each) => get(each, 'id') === id)
    if (!entry) return ''
    const author = type === 'comments' ? `Comment by ${get(entry, 'author') ?? 'somebody'}: ` : ''
    notes.push(`${author}${blocks(entry, part).trim().replace(/\n+/g, ' ')}`)
    // Footnotes, endnotes and comments share one count. The length is read after the push, so a
    // note inside of this one, which blocks has pushed first, keeps its own lower number.
    return `[^${notes.length}]`
  }

  const table = (element, part) => {
    const rows = findRows(element).map((row) =>
      findCells(row).flatMap((cell) => {
        const settings = find(cell, 'tcPr')
        const merged = find(settings, 'vMerge')
        // In a vertically merged cell only the first one says "restart". Those below it stay empty
        // but keep their column.
        const goesOn = merged && get(merged, 'val') !== 'restart'
        // A Markdown row is a single line, and a bare "|" would begin another cell.
        const text = goesOn ? '' : blocks(cell, part).trim().replace(/\n+/g, '<br>').replaceAll('|', '\\|')
        // A span of 3 gives the text and two empty cells, so later columns stay in line. The
        // bounds keep an odd value from making a negative or a huge array.
        const span = Number(get(find(settings, 'gridSpan'), 'val') ?? 1)
        return [text, ...Array(Math.max(0, Math.min(span, 100) - 1)).fill('')]
      }),
    )
    // Shorter rows are filled up to the widest one. The 0 is for a table without rows, where the
    // maximum would otherwise be -Infinity.
    const width = Math.max(0, ...rows.map((row) => row.length))
    const line = (row) => `| ${Array.from({ length: width }, (_, index) => row[index] ?? '').join(' | ')} |`
    // The first row becomes the header, since a Markdown table needs one.
    return `${[line(rows[0]), `|${' --- |'.repeat(width)}`, ...rows.slice(1).map(line)].join('\n')}`
  }

  const styleName = (settings) =>
    get(find(styles.get(get(find(settings, 'pStyle'), 'val')), 'name'), 'val')?.toLowerCase() ?? ''
  // A document with a title above its headings has them one level lower in Markdown.
  const body = find(office.tree(main), 'body')
  // With a shift of 1, "title" stays "#" and "heading 1" becomes "##".
  const shift = findAll(body, 'p').some((each) => styleName(find(each, 'pPr')) === 'title') ? 1 : 0

  function blocks(parent, part) {
    const parts = []
    for (const child of unwrap(parent)) {
      if (isNamed(child, 'tbl')) parts.push({ kind: 'table', text: table(child, part) })
      if (!isNamed(child, 'p')) continue
      const settings = find(child, 'pPr')
      const name = styleName(settings)
      // Joins deletions that touch: "{-a-}{-b-}" becomes "{-ab-}".
      const content = inline(child, part).replace(/-\}\{-/g, '')
      if (!content.trim() || name.startsWith('toc ')) continue
      // Stands before the choice of the kind, because a numbered heading must move the count on as
      // well, even when hasNumbers is off.
      const list = listOf(settings)
      const level = levelOf(settings)
      // Bullets leave this empty, and the list case then writes "- " instead.
      const number = hasNumbers && list?.label && list.label !== '•' ? `${list.label} ` : ''
      if (level) {
        const marks = '#'.repeat(Math.min(6, level + (name === 'title' ? 0 : shift)))
        // A heading is bold anyway, so marks for it would only be noise.
        parts.push({ kind: 'heading', text: `${marks} ${number}${content.trim().replaceAll('**', '')}` })
      } else if (name === 'source code') parts.push({ kind: 'code', text: content.replaceAll('<br>', '\n') })
      else if (name.endsWith('quote')) parts.push({ kind: 'quote', text: `> ${content.trim()}` })
      else if (list?.label) {
        // Three blanks for each level put an item below the text of its parent.
        parts.push({ kind: 'list', text: `${'   '.repeat(list.level)}${number || '- '}${content.trim()}` })
      } else parts.push({ kind: 'paragraph', text: content.trim() })
    }
    return joinParts(parts)
  }

  return {
    whole() {
      // Must run before the headers and footers: it gives the notes of the body the first numbers.
      const text = blocks(body, main)
      const edges = office.relations(main).filter(({ type }) => type === 'header' || type === 'footer')
      const lines = edges.flatMap(({ type, target }) => {
        const content = office.has(target)
          ? blocks(office.tree(target), target).trim().replace(/\n+/g, ' ')
          : ''
        // A header or footer without a single letter, such as a bare page number, is left out.
        return /\p{L}/u.test(content) ? [`${type === 'header' ? 'Header' : 'Footer'}: ${content}`] : []
      })
      // Built only now, since reading the body and the edges is what fills the notes.
      const below = notes.map((each, index) => `[^${index + 1}]: ${each}`)
      // Sections often repeat the same header, so equal lines are written once.
      const end = [...new Set(lines)].map((line) => `<!-- ${line} -->`)
      return [text.trim(), below.join('\n'), end.join('\n')].filter(Boolean).join('\n\n')
    },
  }
}

/** Lines of a list and of code follow each other; everything else has an empty line between. */
function joinParts(parts) {
  return parts
    .map(({ kind, text }, index) => {
      // The neighbours decide about the fence: of three code paragraphs in a row, the first opens
      // it and the last closes it.
      const [before, after] = [parts[index - 1]?.kind, parts[index + 1]?.kind]
      const isCode = kind === 'code'
      const start = isCode && before !== kind ? '```\n' : ''
      const end = isCode && after !== kind ? '\n```' : ''
      const goesOn = after === kind && (isCode || kind === 'list')
      return `${start}${text}${end}${goesOn ? '\n' : '\n\n'}`
    })
    .join('')
}

/** Fields for forms, and changes of whole paragraphs, stand around what they hold. */
function unwrap(parent) {
  // Works through any depth, so a paragraph in a form field within an insertion still comes out as
  // a direct child.
  return parent.children.flatMap((child) => {
    if (isNamed(child, 'sdt')) return unwrap(find(child, 'sdtContent') ?? { children: [] })
    if (['ins', 'moveTo', 'smartTag', 'customXml'].some((name) => isNamed(child, name))) return unwrap(child)
    return [child]
  })
}

function findRows(table) {
  return unwrap(table).filter((child) => isNamed(child, 'tr'))
}

function findCells(row) {
  return unwrap(row).filter((child) => isNamed(child, 'tc'))
}

/** Marks hold only when no blank stands inside of them. */
function decorate(text, marks) {
  if (!marks || !text.trim()) return text
  // The blanks move outside: " word " in bold becomes " **word** ".
  const [, before, inner, after] = text.match(/^(\s*)([\s\S]*?)(\s*)$/)
  // Marks close in reverse order: what "**~~" opens, "~~**" closes. The longer "**" stands first
  // in the pattern, or it would be read as two single ones.
  const closing = marks
    .match(/\*\*|\*|~~/g)
    .toReversed()
    .join('')
  return `${before}${marks}${inner}${closing}${after}`
}
