/*
 * Ties each kind of preview to the component that shows it. The components are imported inside
 * functions handed to `loadOnUse`, so this module has no static import of them. `findViewer` picks
 * the entry for a type, and the entry's `readsBytes`, where it has one, decides by the path alone
 * whether the file's text is needed.
 */
import type { ComponentType } from 'react'
import type { ViewerProps } from '../components/preview/viewer-props.ts'
import type { ViewerType } from '../stores/ui/preview.ts'
import { loadOnUse } from './load-on-use.tsx'

export interface ViewerDefinition {
  /** `stores/ui/preview.ts` says which files it is for. */
  type: ViewerType
  /** `loadOnUse(…)`. */
  component: ComponentType<ViewerProps>
  /** Whether it reads the file's bytes by itself; its text is then never loaded. */
  readsBytes?(filePath: string): boolean
}

/** What the preview panel shows files with. */
export const viewers: ViewerDefinition[] = [
  {
    type: 'html',
    component: loadOnUse(
      async () => (await import('../components/preview/viewers/page/HtmlViewer.tsx')).HtmlViewer,
    ),
  },
  {
    type: 'spreadsheet',
    component: loadOnUse(
      async () =>
        (await import('../components/preview/viewers/spreadsheet/SpreadsheetViewer.tsx')).SpreadsheetViewer,
    ),
    // True for `.xls` and `.xlsx` in any letter case, so `Plan.XLSX` passes; `plan.csv` does not,
    // and its text is still loaded.
    readsBytes: (filePath) => /\.xlsx?$/i.test(filePath),
  },
  {
    type: 'markdown',
    component: loadOnUse(
      async () => (await import('../components/preview/viewers/MarkdownViewer.tsx')).MarkdownViewer,
    ),
  },
  {
    type: 'image',
    readsBytes: () => true,
    component: loadOnUse(
      async () => (await import('../components/preview/viewers/ImageViewer.tsx')).ImageViewer,
    ),
  },
  {
    type: 'docx',
    readsBytes: () => true,
    component: loadOnUse(
      async () => (await import('../components/preview/viewers/DocxViewer.tsx')).DocxViewer,
    ),
  },
  {
    type: 'pdf',
    readsBytes: () => true,
    component: loadOnUse(
      async () => (await import('../components/preview/viewers/pdf/PdfViewer.tsx')).PdfViewer,
    ),
  },
  {
    type: 'fallback',
    component: loadOnUse(
      async () => (await import('../components/preview/viewers/CodeEditor.tsx')).CodeEditor,
    ),
  },
]

/**
 * Undefined for a type without an entry. Were a type listed twice, the first entry would win.
 */
export const findViewer = (type: ViewerType) => viewers.find((viewer) => viewer.type === type)
