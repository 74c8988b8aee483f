/** Folders with texts and scripts from which agents learn. */
export type SkillsService = object
export type SkillsEvents = object
