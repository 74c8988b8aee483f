/** What the system tells the model within a message. The user has not written it and does not see it. */
const REMINDER = /<system-remind(?:er)?>[\s\S]*?<\/system-remind(?:er)?>\s*/g

export const withoutReminders = (text: string) => text.replace(REMINDER, '')
