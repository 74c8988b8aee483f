import { type ComponentType, lazy } from 'react'
import type { ViewerProps } from '../components/preview/viewer-props.ts'
import type { ViewerType } from '../stores/ui/preview.ts'

export interface ViewerDefinition {
  /** `stores/ui/preview.ts` says which files it is for. */
  type: ViewerType
  /** `lazy(…)`. */
  component: ComponentType<ViewerProps>
  /** Whether it reads the file's bytes by itself; its text is then never loaded. */
  readsBytes?(filePath: string): boolean
}

/** What the preview panel shows files with. */
export const viewers: ViewerDefinition[] = [
  {
    type: 'html',
    component: lazy(async () => ({
      default: (await import('../components/preview/viewers/page/HtmlViewer.tsx')).HtmlViewer,
    })),
  },
  {
    type: 'spreadsheet',
    component: lazy(async () => ({
      default: (await import('../components/preview/viewers/spreadsheet/SpreadsheetViewer.tsx'))
        .SpreadsheetViewer,
    })),
    readsBytes: (filePath) => /\.xlsx?$/i.test(filePath),
  },
  {
    type: 'markdown',
    component: lazy(async () => ({
      default: (await import('../components/preview/viewers/MarkdownViewer.tsx')).MarkdownViewer,
    })),
  },
  {
    type: 'image',
    readsBytes: () => true,
    component: lazy(async () => ({
      default: (await import('../components/preview/viewers/ImageViewer.tsx')).ImageViewer,
    })),
  },
  {
    type: 'docx',
    readsBytes: () => true,
    component: lazy(async () => ({
      default: (await import('../components/preview/viewers/DocxViewer.tsx')).DocxViewer,
    })),
  },
  {
    type: 'pdf',
    readsBytes: () => true,
    component: lazy(async () => ({
      default: (await import('../components/preview/viewers/pdf/PdfViewer.tsx')).PdfViewer,
    })),
  },
  {
    type: 'fallback',
    component: lazy(async () => ({
      default: (await import('../components/preview/viewers/CodeEditor.tsx')).CodeEditor,
    })),
  },
]

export const findViewer = (type: ViewerType) => viewers.find((viewer) => viewer.type === type)
