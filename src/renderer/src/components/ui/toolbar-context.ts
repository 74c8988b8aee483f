import { createContext } from 'react'

/** Tells a button that it stands in a toolbar. */
export const ToolbarContext = createContext(false)
