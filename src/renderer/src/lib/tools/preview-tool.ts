/** Shows a file in the preview panel, which reads it by itself and tells the user when it cannot. */
import type { Failed } from '#shared/answers.ts'
import { toError } from '../../base/ipc/or-failed.ts'
import { sessionFiles } from '../../base/ipc/session-files.ts'
import { previewFile, type ViewMode } from '../../stores/ui/preview.ts'
import { useUIStore } from '../../stores/ui-store.ts'
import type { ToolRegistry } from '../agent/tool-registry.ts'
import { isOnOtherComputer } from './file-reach.ts'
import { resolveToolPath } from './tool-paths.ts'
import type { ToolContext, ToolHandler } from './tool-types.ts'

export function registerPreviewTools(registry: ToolRegistry): void {
  registry.register(openPreviewHandler)
}

const VIEW_MODES: ViewMode[] = ['preview', 'code']

const openPreviewHandler: ToolHandler = {
  isReadOnly: true,
  needsUser: 'to look',
  forStrangers: 'never',
  answersUser: true,
  definition: {
    name: 'OpenPreview',
    description: `Open a file in the preview panel so that the user sees it immediately. You MUST call this right after creating or editing one of these kinds of file:
- HTML files (.html, .htm): shown as a live preview. Ideal for data visualizations, interactive pages, reports and dashboards. Scripts, styles and pictures that lie beside the page load, and forms, alert(), confirm() and prompt() work. Libraries, fonts and data from a CDN load after a click of the user, when their whole addresses stand in the files. The page has no other way to the network and reads no other files: put its data into the page or into a script beside it. localStorage lasts until the page is loaded again.
- Spreadsheet files (.csv, .tsv): shown as an editable table with undo, redo and search.
- Word, Excel and PDF files and pictures: shown as they look. PowerPoint files cannot be shown: name the file instead.
- Any other text or code file: shown with syntax highlighting in a code editor. Only when the user asks to see it; each change already shows in the conversation.

When the user asks for a chart, visualization, single-page app, report or other visual output, prefer a self-contained HTML file (inline styles and scripts, charting libraries from a CDN) and then call OpenPreview at once, so that the user gets visual feedback without leaving the application.`,
    inputSchema: {
      type: 'object',
      properties: {
        file_path: {
          type: 'string',
          description: 'Absolute path to the file to preview. Must be an existing file on disk.',
        },
        view_mode: {
          type: 'string',
          enum: VIEW_MODES,
          description:
            'View mode: "preview" for rendered HTML view, "code" for source code with syntax highlighting. Defaults based on file type (HTML→preview, others→code).',
        },
      },
      required: ['file_path'],
    },
  },

  requiresApproval({ file_path }, context) {
    const path = String(file_path ?? '')
    const sshConnectionId = isWindowsPath(path) ? undefined : context.sshConnectionId
    return isOnOtherComputer(resolveToolPath(path, context), { ...context, sshConnectionId })
  },

  async execute({ file_path, view_mode }, context) {
    const path = String(file_path ?? '')
    if (!path) throw new Error('file_path is required')
    const sshConnectionId = isWindowsPath(path) ? undefined : context.sshConnectionId
    const filePath = resolveToolPath(path, context)
    const problem = await findProblem(filePath, { ...context, sshConnectionId })
    const mode = VIEW_MODES.find((mode) => mode === view_mode)
    const open = () => useUIStore.getState().openFilePreview(filePath, mode, sshConnectionId)
    if (context.showBeside) context.showBeside(open)
    else open()
    // The call fails, but the panel stays open and tells the user of the problem.
    if (problem) throw toError(problem)
    return JSON.stringify({ success: true, message: `Opened ${path} in preview panel` })
  },
}

/**
 * Finds a zero byte in the first line, which follows its number. A text in UTF-16 has such bytes too, but begins with its
 * mark, and can be shown.
 */
const NO_TEXT = /^1\t(?!\ufffd\ufffd).*\0/

/** Why the file cannot be shown. Undefined also when it cannot be read now: the panel tries again by itself. */
async function findProblem(path: string, context: ToolContext): Promise<Failed | undefined> {
  const request = { path, limit: 1, most: 100_000 }
  const read = () => sessionFiles(context)('readText', request, context.signal)
  const answer = await Promise.try(read).catch(() => undefined)
  if (answer?.error !== undefined) return answer.code === 'ENOENT' ? answer : undefined
  if (!answer || !NO_TEXT.test(answer.content) || previewFile(path).viewerType !== 'fallback')
    return undefined
  return { error: `${path} cannot be shown. Tell the user where it is instead.` }
}

/** A Windows path lies on this machine, even when the session works on a server. */
function isWindowsPath(path: string): boolean {
  return /^(?:[A-Za-z]:[\\/]|\\\\)/.test(path)
}
