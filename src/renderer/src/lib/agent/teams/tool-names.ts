/** The tools with which an agent leads a team; a setting offers them. */
export const TEAM_TOOL_NAMES = ['TeamCreate', 'SendMessage', 'TeamStatus', 'TeamDelete']
