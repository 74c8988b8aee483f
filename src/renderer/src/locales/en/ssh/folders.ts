/**
 * Asks in English whether to create a missing folder, named by `{{path}}`.
 */
export const folders = {
  createTitle: 'There is no such folder yet',
  createQuestion: 'Create {{path}} on the server?',
  create: 'Create',
}
