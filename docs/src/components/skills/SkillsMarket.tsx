'use client'
import { LoaderCircle, Search, WandSparkles } from 'lucide-react'
import { useRef, useState } from 'react'
import type { SkillIndex, SkillPage, SkillRecord } from '#site/lib/catalogue.ts'
import { ChosenSkill } from './ChosenSkill.tsx'
import { ListFailed } from './ListFailed.tsx'
import { OwnerFilter } from './OwnerFilter.tsx'
import { Paging } from './Paging.tsx'
import { SkillTable } from './SkillTable.tsx'
import { useDownload } from './use-download.ts'
import { useSkillList, useSkillQuery } from './use-skill-list.ts'

interface SkillsMarketProps {
  index: SkillIndex
  /** The list with which the server has drawn the page. */
  drawn: SkillPage
  /** The skill that the address names. */
  linked: SkillRecord | undefined
}

export function SkillsMarket({ index, drawn, linked }: SkillsMarketProps) {
  // The query comes from the address. `open` changes the address at once and `searchSoon` after a
  // pause in typing; the new query then makes the list below load.
  const { query, box, open, searchSoon } = useSkillQuery()
  // While a new list loads, `list` is still the one before. After a failure it is undefined, which
  // is what brings up the message with the retry button.
  const { list, isLoading, retry } = useSkillList(query, drawn)
  // `linked` only gives the first value; from then on clicks in the table decide.
  const [chosen, setChosen] = useState(linked)
  // The id is kept beside the skipped files so that they are handed on only while that same skill
  // is chosen.
  const [incomplete, setIncomplete] = useState<{ id: string; skipped: string[] }>()
  // Runs only if files were missing. Choosing the skill then opens it, so that the skipped files
  // have a place to appear.
  const { running, download } = useDownload((skill, skipped) => {
    setIncomplete({ id: skill.id, skipped })
    setChosen(skill)
  })
  const top = useRef<HTMLDivElement>(null)
  const turnTo = (page: number) => {
    open({ page })
    // The page numbers stand below the list, but the new page is read from its top.
    top.current?.scrollIntoView()
  }

  // While a list loads, the paging already gets the page that was asked for: on the way from page
  // 2 to 3 it marks 3, though the table still shows the skills of 2.
  return (
    <>
      <search>
        <form
          action="/skills"
          onSubmit={(event) => {
            // Otherwise the browser would send the form and load the page anew, as it does without
            // scripts.
            event.preventDefault()
            // Enter does not wait for the typing pause: `open` cancels it and reads the search box
            // itself. The page goes back to 1, since a page number of the former search means
            // nothing in the new one.
            open({ page: 1 })
          }}
        >
          <div className="ui-input">
            <Search aria-hidden />
            <input
              ref={box}
              name="q"
              type="search"
              defaultValue={query.q}
              placeholder="Search skills by name, owner, or repo..."
              aria-label="Search skills"
              autoComplete="off"
              onInput={searchSoon}
            />
          </div>
          {query.owner && <input type="hidden" name="owner" value={query.owner} />}
        </form>
      </search>
      {/* With one owner there is nothing to choose between. */}
      {index.owners.length > 1 && <OwnerFilter index={index} query={query} open={open} />}
      <div ref={top} className="skill-list" aria-busy={isLoading}>
        {isLoading && (
          <p role="status" className="skill-loading">
            <LoaderCircle aria-hidden className="ui-spinner" />
            Loading...
          </p>
        )}
        {!isLoading && !list && <ListFailed retry={retry} />}
        {!isLoading && list?.total === 0 && (
          <div role="status" className="skill-message">
            <WandSparkles aria-hidden />
            No skills found
          </div>
        )}
        {list && list.total > 0 && (
          <SkillTable
            skills={list.skills}
            chosen={chosen}
            downloading={running}
            choose={(skill) => setChosen(skill.id === chosen?.id ? undefined : skill)}
            download={download}
          />
        )}
        {list && list.totalPages > 1 && (
          <Paging list={isLoading ? { ...list, page: query.page } : list} query={query} open={turnTo} />
        )}
      </div>
      {chosen && (
        <ChosenSkill
          skill={chosen}
          takesFocus={chosen !== linked}
          isDownloading={running === chosen.id}
          skipped={incomplete?.id === chosen.id ? incomplete.skipped : []}
          download={() => download(chosen)}
          close={() => setChosen(undefined)}
        />
      )}
    </>
  )
}
