import type { ComponentProps } from 'react'
import { useTranslation } from 'react-i18next'
import type { Components, ExtraProps } from 'react-markdown'
import { AnswerPicture } from './AnswerPicture.tsx'
import { FencedCode } from './FencedCode.tsx'
import { NoteMark } from './NoteMark.tsx'
import { TextLink } from './TextLink.tsx'

/** The elements of Markdown that are drawn in a way of their own. */
export const elements: Components = {
  h1: heading('h1', 3),
  h2: heading('h2', 4),
  h3: heading('h3', 5),
  h4: heading('h4', 6),
  a: ({ href, children }) => <TextLink address={href}>{children}</TextLink>,
  img: ({ src, alt }) => <AnswerPicture address={typeof src === 'string' ? src : ''} description={alt} />,
  // Only the marks of notes are `sup` elements.
  sup: ({ children }) => <NoteMark number={String(children)} />,
  input: ({ checked }) => <TaskMark checked={checked} />,
  table: ({ dir, children }) => (
    <div dir={dir} className="prose-table">
      <table>{children}</table>
    </div>
  ),
  th: cell('th'),
  td: cell('td'),
  // Only code within a list or a quote comes here. Other code is a block of its own.
  pre: ({ node, children }) => {
    const code = node?.children[0]
    if (code?.type !== 'element') return <pre>{children}</pre>
    const text = code.children.map((child) => (child.type === 'text' ? child.value : '')).join('')
    const names = Array.isArray(code.properties.className) ? code.properties.className.join(' ') : ''
    return <FencedCode language={/language-(\S+)/.exec(names)?.[1]} text={text.replace(/\n$/, '')} />
  },
}

/** Headings of a text are below those of the page and the message, so `level` is higher than the tag says. */
function heading(Tag: 'h1' | 'h2' | 'h3' | 'h4', level: number) {
  return ({ node: _node, ...rest }: ComponentProps<'h1'> & ExtraProps) => <Tag {...rest} aria-level={level} />
}

/** The least width of a column, in units of the letters' size: enough for a date or five Chinese signs. */
const LEAST_COLUMN = 5.4
/**
 * A column with a long text gets more than `LEAST_COLUMN`: enough to show the text in `MOST_LINES` lines, but no more than
 * `MOST_ROOM`.
 */
const MOST_LINES = 6
const MOST_ROOM = 20

/**
 * Each cell gets a least width. Chinese may break behind every sign: in a table that is wider than its place, it would stand
 * upright.
 */
function cell(Tag: 'th' | 'td') {
  return ({ node, style, ...rest }: ComponentProps<'td'> & ExtraProps) => {
    const width = widthOf(node)
    const least = Math.min(width, Math.max(LEAST_COLUMN, width / MOST_LINES), MOST_ROOM)
    return <Tag {...rest} style={{ ...style, minWidth: `calc(${least.toFixed(1)}em + var(--column-gap))` }} />
  }
}

type Written = NonNullable<ExtraProps['node']>['children'][number]

/** About how wide a text is in one line, in units of the letters' size. */
function widthOf(node: Written | undefined): number {
  if (node?.type === 'text') return node.value.replace(WIDE, '  ').length * 0.5
  return node?.type === 'element' ? node.children.reduce((sum, child) => sum + widthOf(child), 0) : 0
}

const WIDE = /[\u2e80-\u9fff\uac00-\ud7af\uf900-\ufaff\uff00-\uff60]/g

/** The box before an entry of a list of tasks. */
function TaskMark({ checked }: Pick<ComponentProps<'input'>, 'checked'>) {
  const { t } = useTranslation('common')
  return <input type="checkbox" aria-label={t('status.completed')} checked={checked} disabled />
}
