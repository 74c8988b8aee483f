/*
 * Works out two addresses for a page, that of its Markdown and that of its source in the
 * repository, and hands them to the copy button and the menu beside it.
 */
import { gitConfig, repositoryUrl } from '#site/lib/settings.ts'
import { type DocPage, markdownAddress } from '#site/lib/source.ts'
import { CopyMarkdown } from './CopyMarkdown.tsx'
import { OpenMenu } from './OpenMenu.tsx'

/** Where the pages lie in the repository. */
const PAGES = 'docs/docs'

export function PageActions({ page }: { page: DocPage }) {
  const address = markdownAddress(page)
  // Without a repository URL this stays falsy, and the menu then leaves out its link to the
  // source.
  const sourceUrl = repositoryUrl && `${repositoryUrl}/blob/${gitConfig.branch}/${PAGES}/${page.path}`
  return (
    <div className="docs-tools" lang="en">
      <CopyMarkdown address={address} />
      <OpenMenu address={address} sourceUrl={sourceUrl} />
    </div>
  )
}
