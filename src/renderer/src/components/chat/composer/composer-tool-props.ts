/** What a button below the message gets; `features/composer-tools.ts` lists them. */
export interface ComposerToolProps {
  /** True while the agent works. */
  disabled: boolean
  /** Makes the next message ask for this skill. */
  onSelectSkill(name: string): void
}
