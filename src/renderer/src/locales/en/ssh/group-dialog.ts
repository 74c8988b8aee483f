/**
 * Labels one name dialog for two uses, told apart by `create` and `rename`.
 */
export const groupDialog = {
  title: 'Group Name',
  placeholder: 'Enter group name',
  create: 'Create',
  rename: 'Rename',
}
