import { loadOnUse } from '../../../features/load-on-use.tsx'

/** Loaded when it is first shown: the editor is large, and many files are never edited. */
export const CodeEditor = loadOnUse(async () => (await import('./CodeEditor.tsx')).CodeEditor)
