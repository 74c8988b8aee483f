import { createCssVariablesTheme } from 'shiki'

/** The colours of code come from the page, and so follow its theme. */
export const codeTheme = {
  themes: { light: createCssVariablesTheme({ variablePrefix: '--code-' }) },
  defaultColor: 'light' as const,
}
