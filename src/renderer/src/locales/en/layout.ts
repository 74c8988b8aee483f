/*
 * Joins the texts of the window around the conversation: bars, panels, previews and pages. Most
 * modules give one group, but `command-palette.ts` and `sidebar.ts` give two each, which stand
 * side by side here and not inside one another. The names in `builtInSkills` contain hyphens, so
 * code reaches them with brackets, as in `builtInSkills['code-review']`.
 */
import { account } from './layout/account.ts'
import { builtInSkills } from './layout/built-in-skills.ts'
import { commandPalette, quickPrompts } from './layout/command-palette.ts'
import { detailPanel } from './layout/detail-panel.ts'
import { layout } from './layout/layout.ts'
import { navRail } from './layout/nav-rail.ts'
import { preview } from './layout/preview.ts'
import { rightPanel } from './layout/right-panel.ts'
import { sessionFiles } from './layout/session-files.ts'
import { sidebar, sidebar_toast } from './layout/sidebar.ts'
import { skillsPage } from './layout/skills-page.ts'
import { spreadsheet } from './layout/spreadsheet.ts'
import { titleBar } from './layout/title-bar.ts'
import { topbar } from './layout/topbar.ts'
import { translatePage } from './layout/translate-page.ts'

/**
 * One group has the name of the whole area, so its texts lie under `en.layout.layout`, one step
 * deeper than the name suggests.
 */
export const enLayout = {
  account,
  builtInSkills,
  sessionFiles,
  sidebar,
  sidebar_toast,
  topbar,
  commandPalette,
  quickPrompts,
  rightPanel,
  detailPanel,
  layout,
  navRail,
  translatePage,
  titleBar,
  preview,
  spreadsheet,
  skillsPage,
}
