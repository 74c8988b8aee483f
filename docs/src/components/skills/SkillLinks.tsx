import { ExternalLink, GitFork } from 'lucide-react'
import type { SkillRecord } from '#site/lib/catalogue.ts'

/** The name of the outside directory to which a record's `url` leads. */
const SKILLS_DIRECTORY_NAME = 'skills directory'

/** Links to the skill's pages outside this site, if it has any. The table only has room for their icons. */
export function SkillLinks({ skill, iconOnly }: { skill: SkillRecord; iconOnly?: boolean }) {
  const directory = {
    href: skill.url,
    label: `View on ${SKILLS_DIRECTORY_NAME}`,
    icon: <ExternalLink aria-hidden />,
  }
  const links = iconOnly
    ? [{ href: skill.github, label: 'GitHub', icon: <GitFork aria-hidden /> }, directory]
    : [directory, { ...directory, href: skill.github, label: 'GitHub Repo' }]
  return links.map(
    ({ href, label, icon }) =>
      // The catalogue is written by others, so that only web addresses become links.
      /^https?:\/\//.test(href ?? '') && (
        <a
          key={label}
          className="ui-button"
          data-variant={iconOnly ? 'ghost' : 'secondary'}
          href={href}
          target="_blank"
          rel="noopener noreferrer"
          {...(iconOnly && { title: label, 'aria-label': label, 'data-icon-only': true })}
        >
          {!iconOnly && label}
          {icon}
        </a>
      ),
  )
}
