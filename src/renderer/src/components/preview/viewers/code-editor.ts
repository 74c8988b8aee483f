import { lazy } from 'react'

/** The editor is large, and many files are never edited. */
export const CodeEditor = lazy(async () => ({ default: (await import('./CodeEditor.tsx')).CodeEditor }))
