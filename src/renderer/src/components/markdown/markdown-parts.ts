import { type ComponentType, createContext, type ReactNode } from 'react'

/** What is drawn in another way in texts that are no answers, such as files. */
export const MarkdownParts = createContext<{
  /** For pictures on this machine, which an answer only names. */
  Picture?: ComponentType<{ address: string; name: string }>
  /** For files beside the text. */
  FileLink?: ComponentType<{ address: string; children?: ReactNode }>
  Diagram?: ComponentType<{ code: string }>
}>({})
