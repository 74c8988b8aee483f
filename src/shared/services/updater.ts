/** Looks for newer versions and installs them. */
export type Updater = object
export type UpdaterEvents = object
