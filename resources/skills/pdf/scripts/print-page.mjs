/** A Markdown text as a page that is made to be printed. */
import { findNotes, isFigure, parseMarkdown, plainText } from './shared/markdown.mjs'
import { isFromRight, isWrittenFromRight, splitFromRight } from './shared/text-language.mjs'

const LOOKS = `
  body { font: 10.5pt/1.5 'Segoe UI', 'Helvetica Neue', 'Noto Sans', 'Noto Sans CJK SC', 'Microsoft YaHei', 'PingFang SC', sans-serif; color: #262b33; margin: 0; overflow-wrap: break-word }
  h1 { font-size: 23pt; line-height: 1.2; margin: 0 0 14pt } h2 { font-size: 15pt; margin: 20pt 0 6pt } h3 { font-size: 12pt; margin: 15pt 0 4pt }
  h1, h2, h3, h4 { color: #1f3a5f; break-after: avoid }
  p, ul, ol, table, pre, blockquote { margin: 0 0 8pt } li > ul, li > ol, li > p { margin: 2pt 0 }
  table { border-collapse: collapse; min-width: 50%; max-width: 100% } thead { display: table-header-group } tr { break-inside: avoid } wbr { display: none } table wbr { display: inline }
  th, td { border-bottom: .75pt solid #d5dbe3; padding: 4pt 8pt; text-align: start; vertical-align: top } th { background: #eef1f5 }
  code { font: .92em Consolas, Menlo, 'DejaVu Sans Mono', monospace; background: #f3f4f6; padding: 0 2pt }
  pre { background: #f3f4f6; padding: 7pt 9pt; white-space: pre-wrap; break-inside: avoid } pre code { padding: 0 }
  blockquote { border-inline-start: 2.5pt solid #b8c4d2; padding-inline-start: 10pt; color: #4a4a4a } a { color: #0b5cad }
  img { max-width: 100%; max-height: 22cm; break-inside: avoid } hr { border: 0; border-top: .75pt solid #bfc7d1; margin: 14pt 0 }
  .next { break-after: page } sup { font-size: .7em; line-height: 0 }
  .notes { margin-top: 22pt; padding-top: 6pt; border-top: .75pt solid #bfc7d1; font-size: .85em; color: #4a4a4a }`

const escapeHtml = (text) => text.replace(/&/g, '&amp;').replace(/</g, '&lt;').replace(/"/g, '&quot;')

/** `language` is one of those that `readLanguage` answers. */
export function toPage(text, name, language) {
  const blocks = parseMarkdown(text)
  const title = blocks.find(({ type }) => type === 'heading')
  const isRight = isWrittenFromRight(text, language)
  const html = `<html${language ? ` lang="${language}"` : ''} dir="${isRight ? 'rtl' : 'ltr'}">`
  return `<!doctype html>${html}<head><meta charset="utf-8"><title>${escapeHtml(title ? plainText(title.content) : name)}</title><style>${LOOKS}</style></head><body>${blocks.map((block) => writeBlock(block, isRight)).join('\n')}${writeNotes(blocks, isRight)}</body></html>`
}

/** All texts below a block, a list of them or a cell. */
const wordsOf = (part) =>
  typeof part === 'object' && part ? (part.text ?? Object.values(part).map(wordsOf).join(' ')) : ''

/**
 * An address of a web page has no blanks at which a line could end. It gets places for that, which count in tables only:
 * elsewhere the address begins a new line.
 */
const letBreak = (html) => html.replace(/[^\s<>]{30,}/g, (word) => word.replace(/&\w+;|[/?=._-]/g, '$&<wbr>'))

/** Escapes names such as "Chart #1.png", of which "#1.png" would be taken for a part of a page. */
const toAddress = (name) =>
  /^[a-z]{2,}:/i.test(name) ? name : name.split('/').map(encodeURIComponent).join('/')

const TAGS = { bold: 'strong', italic: 'em', strike: 's', code: 'code' }

function writeInline(content, isRight) {
  return content
    .map((piece) => {
      if (piece.isBreak) return '<br>'
      if (piece.note) return `<sup>${piece.number}</sup>`
      if (piece.picture)
        return `<img src="${escapeHtml(toAddress(piece.picture))}" alt="${escapeHtml(piece.alt)}">`
      const words = isRight ? splitFromRight(piece.text).join('') : piece.text
      const text = Object.entries(TAGS).reduce(
        (inner, [mark, tag]) => (piece[mark] ? `<${tag}>${inner}</${tag}>` : inner),
        letBreak(escapeHtml(words)),
      )
      return piece.link ? `<a href="${escapeHtml(piece.link)}">${text}</a>` : text
    })
    .join('')
}

function writeNotes(blocks, isRight) {
  const lines = findNotes(blocks).map(
    ({ number, note }) => `<li value="${number}">${writeInline(note, isRight)}</li>`,
  )
  return lines.length ? `<ol class="notes">${lines.join('')}</ol>` : ''
}

/**
 * Writes a block as HTML. `around` says whether the page, or the list or quote in which the block lies, is read from the
 * right.
 */
function writeBlock(block, around) {
  const isRight = isFromRight(wordsOf(block), around)
  // Between texts from the right, a name or an address stands at the right as well.
  const side = isRight === around ? '' : isRight ? ' dir="rtl"' : ' dir="ltr" style="text-align:right"'
  switch (block.type) {
    case 'heading':
      return `<h${block.level}${side}>${writeInline(block.content, isRight)}</h${block.level}>`
    case 'paragraph':
      return `<p${side}>${writeInline(block.content, isRight)}</p>`
    case 'list': {
      const items = block.items.map(([first, ...rest]) => {
        const text =
          first?.type === 'paragraph'
            ? writeInline(first.content, isRight)
            : first
              ? writeBlock(first, isRight)
              : ''
        return `<li>${text}${rest.map((each) => writeBlock(each, isRight)).join('')}</li>`
      })
      return block.isOrdered
        ? `<ol start="${block.start}"${side}>${items.join('')}</ol>`
        : `<ul${side}>${items.join('')}</ul>`
    }
    case 'table':
      return writeTable(block, isRight)
    case 'quote':
      return `<blockquote${side}>${block.blocks.map((each) => writeBlock(each, isRight)).join('')}</blockquote>`
    case 'code':
      return `<pre dir="ltr"><code>${escapeHtml(block.lines.join('\n'))}</code></pre>`
    case 'pageBreak':
      return '<div class="next"></div>'
    default:
      return '<hr>'
  }
}

function writeTable({ sides, rows }, isRight) {
  const write = (cell, column, tag) => {
    const isOwn = isFromRight(wordsOf(cell), isRight)
    // Figures stand below each other by their last digit, whichever way a table is read.
    const side = sides[column] === 'center' ? 'center' : isRight || isOwn ? 'right' : sides[column]
    const looks = `text-align:${side}${isFigure(cell) ? ';white-space:nowrap' : ''}`
    return `<${tag} dir="${isOwn ? 'rtl' : 'ltr'}" style="${looks}">${writeInline(cell, isOwn)}</${tag}>`
  }
  const row = (cells, tag) => `<tr>${cells.map((cell, column) => write(cell, column, tag)).join('')}</tr>`
  const [head, ...others] = rows
  return `<table dir="${isRight ? 'rtl' : 'ltr'}"><thead>${row(head, 'th')}</thead><tbody>${others
    .map((cells) => row(cells, 'td'))
    .join('')}</tbody></table>`
}
