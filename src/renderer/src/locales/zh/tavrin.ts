/*
 * Chinese texts gathered from the modules under ./tavrin, with none written here.
 */
import type { enTavrin } from '../en/tavrin.ts'
import { artifacts } from './tavrin/artifacts.ts'
import { context } from './tavrin/context.ts'
import { errorBoundary } from './tavrin/error-boundary.ts'
import { fileTree } from './tavrin/file-tree.ts'
import { plan } from './tavrin/plan.ts'
import { skills } from './tavrin/skills.ts'
import { steps } from './tavrin/steps.ts'
import { team } from './tavrin/team.ts'
import { teammateCard } from './tavrin/teammate-card.ts'
import { tools } from './tavrin/tools.ts'

/**
 * Shorthand turns the import names into keys, so renaming an import here also renames its key and
 * fails the type check.
 */
export const zhTavrin: typeof enTavrin = {
  context,
  steps,
  team,
  tools,
  skills,
  artifacts,
  fileTree,
  teammateCard,
  plan,
  errorBoundary,
}
