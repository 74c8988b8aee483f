import { type ComponentType, createContext, type ReactNode } from 'react'

/** What a text, be it an answer or a file, draws in a way of its own, such as its links to files. */
export const MarkdownParts = createContext<{
  /** For pictures on this machine, which an answer only names. */
  Picture?: ComponentType<{ address: string; name: string }>
  /** For files beside the text. */
  FileLink?: ComponentType<{ address: string; children?: ReactNode }>
  Diagram?: ComponentType<{ code: string }>
}>({})
