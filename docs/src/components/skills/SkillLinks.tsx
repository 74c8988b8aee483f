import { ExternalLink, GitFork } from 'lucide-react'
import type { SkillRecord } from '#site/lib/catalogue.ts'

/** The directory outside that a record's `url` opens. */
const SKILLS_DIRECTORY_NAME = 'skills directory'

/** Where a skill is found outside of this site, if it is. In the table there is only room for icons. */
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
      // The catalogue is written by others.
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
