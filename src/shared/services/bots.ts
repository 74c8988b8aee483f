/** Bots in the chats of messaging platforms, which their owner and models know as plugins. */
export type PluginHost = object
export type PluginEvents = object
