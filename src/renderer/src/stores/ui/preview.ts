/** What the preview panel shows, and which viewer a file gets. */

export type ViewMode = 'preview' | 'code'

export type ViewerType = 'html' | 'spreadsheet' | 'markdown' | 'image' | 'docx' | 'pdf' | 'fallback'

export interface PreviewPanelState {
  filePath: string
  viewMode: ViewMode
  viewerType: ViewerType
  /** Set when the file lies on an SSH remote workspace. */
  sshConnectionId?: string
  /** The heading or line that a link has named, as in "guide.md#part-two" and "app.ts#L42". */
  heading?: string
}

const EXTENSIONS: [ViewerType, string[]][] = [
  ['html', ['.html', '.htm']],
  ['spreadsheet', ['.csv', '.tsv', '.xls', '.xlsx']],
  ['markdown', ['.md', '.mdx', '.markdown']],
  ['image', ['.png', '.jpg', '.jpeg', '.gif', '.bmp', '.webp', '.svg', '.ico']],
  ['docx', ['.docx']],
  ['pdf', ['.pdf']],
]

export function previewFile(
  filePath: string,
  viewMode?: ViewMode,
  sshConnectionId?: string,
): PreviewPanelState {
  const dot = filePath.lastIndexOf('.')
  const extension = dot < 0 ? '' : filePath.slice(dot).toLowerCase()
  const viewerType = EXTENSIONS.find(([, extensions]) => extensions.includes(extension))?.[0] ?? 'fallback'
  return {
    filePath,
    viewMode: viewMode ?? (viewerType === 'fallback' ? 'code' : 'preview'),
    viewerType,
    sshConnectionId: sshConnectionId || undefined,
  }
}
