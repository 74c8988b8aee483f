/*
 * Lays out one page of skills as a table with a row for each. It keeps no state: the chosen skill
 * and the running download come in as props, and clicks go out through `choose` and `download`. A
 * skill's name links to its own address, so a click with a modifier key is left to the browser,
 * while a plain one only calls `choose`.
 */
import type { SkillRecord } from '#site/lib/catalogue.ts'
import { skillAddress } from '#site/lib/catalogue-addresses.ts'
import { DownloadButton } from './DownloadButton.tsx'
import { formatInstalls } from './format-installs.ts'
import { OwnerBadge } from './OwnerBadge.tsx'
import { onPlainClick } from './plain-click.ts'
import { SkillLinks } from './SkillLinks.tsx'

interface SkillTableProps {
  skills: SkillRecord[]
  /**
   * May be a skill that is not among `skills`, and then no row is marked.
   */
  chosen: SkillRecord | undefined
  /** The id of the skill that is being downloaded. */
  downloading: string | undefined
  choose: (skill: SkillRecord) => void
  download: (skill: SkillRecord) => void
}

/**
 * One skill with a count, even 0, is enough to show the installs column. Skills without a count
 * then get an empty cell, which keeps the columns aligned.
 */
export function SkillTable({ skills, chosen, downloading, choose, download }: SkillTableProps) {
  // Nobody counts how often the skills are installed that come with the application.
  const hasInstalls = skills.some(({ installs }) => installs !== undefined)
  return (
    <table className="skill-table">
      <thead>
        <tr>
          <th className="number">#</th>
          <th>Skill</th>
          <th className="owner">Owner</th>
          {hasInstalls && <th className="installs">Installs</th>}
          <th className="actions">Actions</th>
        </tr>
      </thead>
      <tbody>
        {skills.map((skill) => {
          const { id, name, owner, repo, rank, installs, description } = skill
          // Compared by id, because a list that was fetched again holds new objects for the same
          // skills.
          const isChosen = id === chosen?.id
          return (
            <tr key={id} data-chosen={isChosen || undefined}>
              <td className="number">{rank}</td>
              <td>
                <p>
                  <a
                    href={skillAddress(skill)}
                    aria-current={isChosen || undefined}
                    onClick={onPlainClick(() => choose(skill))}
                  >
                    <i>#{rank}</i>
                    {name}
                  </a>
                  {description}
                </p>
                <small>
                  {owner}/{repo}
                </small>
              </td>
              <td className="owner">
                <OwnerBadge owner={owner} />
              </td>
              {hasInstalls && (
                <td className="installs">{installs !== undefined && formatInstalls(installs)}</td>
              )}
              <td className="actions">
                <DownloadButton isRunning={id === downloading} onClick={() => download(skill)} />
                <SkillLinks skill={skill} iconOnly />
              </td>
            </tr>
          )
        })}
      </tbody>
    </table>
  )
}
