/** A command that bash and cmd.exe understand alike, as long as the script holds no double quotes, "$" or "%". */
export const nodeCommand = (script: string): string => `"${process.execPath}" -e "${script}"`

/** The end of a script that somebody has to stop. */
export const GO_ON = 'setInterval(String, 1e6)'
