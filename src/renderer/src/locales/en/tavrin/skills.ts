/**
 * Holds the English texts for the list of skills and for the dialogs that add, delete and edit
 * one. Each dialog has its own group with its own `cancel`, so a change to one leaves the others
 * alone. Adding asks for name, description and content separately, while editing shows the
 * Markdown as a whole, where the description stands in the frontmatter. `{{name}}` in the deletion
 * question is the skill concerned.
 */
export const skills = {
  loading: 'Loading...',
  availableSkills: 'Available Skills',
  addSkill: {
    title: 'Add Skill',
    description: 'Create a new skill that AI can invoke during conversations to perform specific tasks.',
    nameLabel: 'Skill Name',
    namePlaceholder: 'e.g., my-custom-skill',
    nameRequired: 'Please enter a skill name',
    descLabel: 'Description',
    descPlaceholder: 'Briefly describe the purpose of this skill',
    contentLabel: 'Skill Content',
    contentPlaceholder: 'Enter detailed instructions for this skill...',
    defaultDescription: 'Custom skill',
    createFailed: 'Failed to create skill',
    cancel: 'Cancel',
    create: 'Create',
  },
  deleteSkill: {
    title: 'Delete Skill',
    description: 'Are you sure you want to delete skill "{{name}}"? This action cannot be undone.',
    cancel: 'Cancel',
    confirm: 'Delete',
  },
  editSkill: {
    title: 'Edit Skill',
    description:
      'Edit the Markdown content of the skill. Modify the description field in frontmatter to update the skill description.',
    contentRequired: 'Skill content cannot be empty',
    updateFailed: 'Failed to update skill',
    cancel: 'Cancel',
    save: 'Save',
  },
}
