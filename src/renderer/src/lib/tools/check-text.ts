import { ARCHIVES, DOCUMENTS } from '#shared/no-texts.ts'
import { failure } from '../../base/ipc/or-failed.ts'
import { isPicture } from './pictures.ts'
import { normalizePath } from './tool-paths.ts'

const SAMPLE = 8000

const USE_SKILL = 'If one of the skills is for such files, use it.'

/** Behind the path. Models try to read tables and documents so before they think of a skill. */
const NOT_TEXT = `is a binary file or a text in UTF-16. ${USE_SKILL} Otherwise use Bash to inspect or convert it.`

/** Behind the number of the line, if it has one. Some hold nothing but letters, which say nothing to a reader. */
const PDF = /^(?:1\t)?%PDF-/

/** Changed as if it were a text, a program or a text in UTF-16 would be destroyed. */
export function checkText(path: string, content: string): void {
  if (content.slice(0, SAMPLE).includes('\0') || PDF.test(content))
    throw failure('notText', `${path} ${NOT_TEXT}`)
}

/** A new text under the name of a document, a picture or an archive would be a file that no program opens. */
export function checkNewText(path: string): void {
  // Without what a path may have behind the name, such as "/.".
  const name = normalizePath(path).toLowerCase()
  if (isPicture(name) || [...DOCUMENTS, ...ARCHIVES].some((ending) => name.endsWith(ending)))
    throw failure(
      'notText',
      `Only plain texts can be written like this, and ${path} would be none. ${USE_SKILL} Otherwise have a program make it, with Bash.`,
    )
}
