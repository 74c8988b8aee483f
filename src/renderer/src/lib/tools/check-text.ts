import { ARCHIVES, DOCUMENTS } from '#shared/no-texts.ts'
import { failure } from '../../base/ipc/or-failed.ts'
import { isPicture } from './pictures.ts'
import { normalizePath } from './tool-paths.ts'

const SAMPLE = 8000

const USE_SKILL = 'If one of the skills is for such files, use it.'

/** Follows the path in the error. It mentions skills, since models try to read tables and documents as texts first. */
const NOT_TEXT = `is a binary file or a text in UTF-16. ${USE_SKILL} Otherwise use Bash to inspect or convert it.`

/** The beginning of a PDF file. Some hold no zero byte and would pass as text. The number of the line may stand in front. */
const PDF = /^(?:1\t)?%PDF-/

/** Fails for a file that is no plain text: changed like one, a program or a text in UTF-16 would be destroyed. */
export function checkText(path: string, content: string): void {
  if (content.slice(0, SAMPLE).includes('\0') || PDF.test(content))
    throw failure('notText', `${path} ${NOT_TEXT}`)
}

/** Fails for the name of a document, a picture or an archive: no program would open a text under such a name. */
export function checkNewText(path: string): void {
  // Leaves out what a path may have behind the name, such as "/.".
  const name = normalizePath(path).toLowerCase()
  if (isPicture(name) || [...DOCUMENTS, ...ARCHIVES].some((ending) => name.endsWith(ending)))
    throw failure(
      'notText',
      `Only plain texts can be written like this, and ${path} would be none. ${USE_SKILL} Otherwise have a program make it, with Bash.`,
    )
}
