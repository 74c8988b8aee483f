import { Fragment } from 'react'
import { useTranslation } from 'react-i18next'
import { INVISIBLE_CHARACTERS } from '#shared/invisible-characters.ts'

/** Characters that nobody sees, among them those that steer a terminal. */
const UNSEEN = new RegExp(
  String.raw`([\u0000-\u0008\u000b\u000c\u000e-\u001f\u007f-\u009f]|${INVISIBLE_CHARACTERS})`,
  'u',
)

/** The text as the agent reads it, whole: what cannot be seen has a mark. */
export function SkillText({ children }: { children: string }) {
  const { t } = useTranslation('layout', { keyPrefix: 'skillsPage' })
  const parts = children.replace(/^\uFEFF/, '').split(UNSEEN)
  return parts.map((part, index) =>
    index % 2 ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: a text that changes is drawn anew
      <mark key={index} title={t('invisibleCharacter')}>
        U+{part.codePointAt(0)?.toString(16).toUpperCase().padStart(4, '0')}
      </mark>
    ) : (
      part
    ),
  )
}

const HEAD = /^(---[^\S\n]*\n[\s\S]*?\n---[^\n]*)/
const HEADING = /^(#{1,6} .*)$/m

/** A skill's text for longer reading, with a quiet head and headings that stand out. */
export function SkillSource({ children: text }: { children: string }) {
  const [head = ''] = text.match(HEAD) ?? []
  const parts = text.slice(head.length).split(HEADING)
  return (
    <>
      {head && (
        <i>
          <SkillText>{head}</SkillText>
        </i>
      )}
      {parts.map((part, index) => {
        const Part = index % 2 ? 'b' : Fragment
        return (
          // biome-ignore lint/suspicious/noArrayIndexKey: a text that changes is drawn anew
          <Part key={index}>
            <SkillText>{part}</SkillText>
          </Part>
        )
      })}
    </>
  )
}
