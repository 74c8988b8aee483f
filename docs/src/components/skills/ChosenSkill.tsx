'use client'
import { WandSparkles, X } from 'lucide-react'
import { type ReactNode, useEffect, useRef } from 'react'
import type { SkillRecord } from '#site/lib/catalogue.ts'
import { downloadAddress } from '#site/lib/catalogue-addresses.ts'
import { CopyButton } from './CopyButton.tsx'
import { DownloadButton } from './DownloadButton.tsx'
import { formatInstalls } from './format-installs.ts'
import { OwnerBadge } from './OwnerBadge.tsx'
import { onPlainClick } from './plain-click.ts'
import { SkillLinks } from './SkillLinks.tsx'

interface ChosenSkillProps {
  skill: SkillRecord
  /** The user has just chosen the skill, so its panel takes the focus. */
  takesFocus: boolean
  /**
   * Passed to the download button as `isRunning`.
   */
  isDownloading: boolean
  /** Files that were missing from the last download. */
  skipped: string[]
  download: () => void
  /**
   * Called by `leave` after the focus has gone back to the list.
   */
  close: () => void
}

/**
 * The panel for one skill: its name, installs, links, description and commands. It holds no state
 * and leaves downloading and closing to its parent. What it does itself is to move the focus, into
 * the panel when the skill is chosen and back to the skill's row when the panel is left.
 */
export function ChosenSkill({
  skill,
  takesFocus,
  isDownloading,
  skipped,
  download,
  close,
}: ChosenSkillProps) {
  const { id, name, owner, repo, description, installs, github, isBuiltIn } = skill
  const panel = useRef<HTMLElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: with each skill anew
  useEffect(() => {
    // When the user did not just choose the skill, neither the focus nor the scroll position is
    // touched.
    if (!panel.current || !takesFocus) return
    // A section takes the focus only because of its `tabIndex` of -1, which also keeps it out of
    // the Tab order. `preventScroll` leaves the scrolling to the lines below.
    panel.current.focus({ preventScroll: true })
    // Rows that the panel would hide are scrolled into sight, now and when somebody goes through the list by keys.
    const { style } = document.documentElement
    // A panel 300 pixels high gives a padding of 324, so a row comes to rest 24 pixels above it.
    style.scrollPaddingBottom = `${panel.current.offsetHeight + 24}px`
    // This must follow the padding, which `scrollIntoView` takes into account. With 'nearest', a
    // row that is already in clear sight does not move.
    findRow()?.closest('tr')?.scrollIntoView({ block: 'nearest' })
    // React runs this before the effect for the next skill and when the panel goes, so the page
    // does not keep a padding for a panel that is no longer there.
    return () => {
      style.scrollPaddingBottom = ''
    }
  }, [id, takesFocus])

  // Both Escape and the Close link end here. The row is found by its `aria-current`, so it is
  // looked up while the skill still counts as chosen. If the list no longer shows it, the focus is
  // not moved and the panel closes all the same.
  const leave = () => {
    findRow()?.focus({ preventScroll: true })
    close()
  }

  return (
    <section
      ref={panel}
      className="skill-chosen"
      aria-label={name}
      tabIndex={-1}
      onKeyDown={({ key }) => key === 'Escape' && leave()}
    >
      <div>
        <h2>
          <WandSparkles aria-hidden />
          {name} <OwnerBadge owner={owner} />
        </h2>
        <code>{`${owner}/${repo}/${name}`}</code>
      </div>
      {installs !== undefined && (
        <div className="installs">
          {formatInstalls(installs)}
          <small>installs</small>
        </div>
      )}
      <div className="actions">
        <SkillLinks skill={skill} />
        <DownloadButton label="Download Skill" isRunning={isDownloading} onClick={download} />
        <a
          className="ui-button"
          data-variant="ghost"
          data-icon-only
          title="Close"
          aria-label="Close"
          href="/skills"
          onClick={onPlainClick(leave)}
        >
          <X aria-hidden />
        </a>
      </div>
      <div className="about">
        <p>{description}</p>
        <p>{isBuiltIn ? BUILT_IN : `In Zenthari: open Skills → Skills Market and search for “${name}”.`}</p>
        {skipped.length > 0 && (
          <p role="status">
            Not in the download, because they are too large or not text: {skipped.join(', ')}
          </p>
        )}
      </div>
      <div className="boxes">
        {github && <InstallCommand command={`npx skills add ${owner}/${repo}`} />}
        <Box title="API Endpoint">
          <span>GET {downloadAddress(skill)}</span>
        </Box>
      </div>
    </section>
  )
}

/** The chosen skill's link in the list. There is none if the list shows other skills by now. */
const findRow = () => document.querySelector<HTMLElement>('.skill-table a[aria-current]')

/**
 * Stands in place of the hint on how to find the skill in the application's market.
 */
const BUILT_IN = 'Comes with Zenthari: your agents have it already, there is nothing to install.'

/**
 * Shown only for skills with a `github` value. The command names the repository and not the single
 * skill: owner "a" and repo "b" give `npx skills add a/b`. The dollar sign is an element of its
 * own, so the copy button, which gets `command` alone, does not copy it.
 */
function InstallCommand({ command }: { command: string }) {
  return (
    <Box title="Install">
      <i>$</i>
      <span>{command}</span>
      <CopyButton text={command} title="Copy install command" />
    </Box>
  )
}

/**
 * The common frame of the install command and the API address: a small title over a line of code.
 * Children stand inside `code`, so they should be inline elements.
 */
function Box({ title, children }: { title: string; children: ReactNode }) {
  return (
    <div>
      <small>{title}</small>
      <code>{children}</code>
    </div>
  )
}
