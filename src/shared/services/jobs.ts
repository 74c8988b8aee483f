/** Agents that start by themselves at their time. */
export type CronScheduler = object
export type CronEvents = object
