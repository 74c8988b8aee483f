/** What a button below the message gets; `features/composer-tools.ts` lists them. */
export interface ComposerToolProps {
  /** While the agent works. */
  disabled: boolean
  /** The next message asks for this skill. */
  onSelectSkill(name: string): void
}
