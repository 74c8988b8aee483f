/** Folders on other machines: their files, their commands and their terminals. */
export type SshService = object
