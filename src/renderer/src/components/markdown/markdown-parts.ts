import { type ComponentType, createContext, type ReactNode } from 'react'

/** What a text draws in its own way that is no answer, such as a file. */
export const MarkdownParts = createContext<{
  /** For pictures on this machine, which an answer only names. */
  Picture?: ComponentType<{ address: string; name: string }>
  /** For files beside the text. */
  FileLink?: ComponentType<{ address: string; children?: ReactNode }>
  Diagram?: ComponentType<{ code: string }>
}>({})
