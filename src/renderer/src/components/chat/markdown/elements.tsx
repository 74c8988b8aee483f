import type { ComponentProps } from 'react'
import { useTranslation } from 'react-i18next'
import type { Components } from 'react-markdown'
import { ExternalLink } from '../../ui/ExternalLink.tsx'
import { AnswerPicture } from './AnswerPicture.tsx'
import { FencedCode } from './FencedCode.tsx'

/** The elements of Markdown that are not simply themselves. */
export const elements: Components = {
  a: ({ href, children }) => <ExternalLink href={href}>{children}</ExternalLink>,
  img: ({ src, alt }) => <AnswerPicture address={typeof src === 'string' ? src : ''} description={alt} />,
  input: ({ checked }) => <TaskMark checked={checked} />,
  table: ({ children }) => (
    <div className="prose-table">
      <table>{children}</table>
    </div>
  ),
  // Code within a list or a quote; the rest never comes here.
  pre: ({ node, children }) => {
    const code = node?.children[0]
    if (code?.type !== 'element') return <pre>{children}</pre>
    const text = code.children.map((child) => (child.type === 'text' ? child.value : '')).join('')
    const names = Array.isArray(code.properties.className) ? code.properties.className.join(' ') : ''
    return <FencedCode language={/language-(\S+)/.exec(names)?.[1]} text={text.replace(/\n$/, '')} />
  },
}

/** Before an entry of a list of tasks. */
function TaskMark({ checked }: Pick<ComponentProps<'input'>, 'checked'>) {
  const { t } = useTranslation('common')
  return <input type="checkbox" aria-label={t('status.completed')} checked={checked} disabled />
}
