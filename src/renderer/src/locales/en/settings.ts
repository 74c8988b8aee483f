/*
 * Joins the texts of the settings, one module for each section, into a single area. A text is
 * reached by its group and then its own name, so two sections can use the same name for different
 * texts without a clash.
 */
import { about } from './settings/about.ts'
import { connection } from './settings/connection.ts'
import { dialog } from './settings/dialog.ts'
import { general } from './settings/general.ts'
import { mcp } from './settings/mcp.ts'
import { memory } from './settings/memory.ts'
import { model } from './settings/model.ts'
import { page } from './settings/page.ts'
import { plugin } from './settings/plugin.ts'
import { provider } from './settings/provider.ts'
import { shortcuts } from './settings/shortcuts.ts'
import { skillsmarket } from './settings/skillsmarket.ts'
import { websearch } from './settings/websearch.ts'

/**
 * Keys count by exact spelling: `skillsmarket` and `websearch` have no capital inside.
 */
export const enSettings = {
  page,
  general,
  memory,
  model,
  dialog,
  about,
  provider,
  connection,
  plugin,
  mcp,
  skillsmarket,
  websearch,
  shortcuts,
}
