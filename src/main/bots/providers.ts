/** The platforms that a bot can be on, in the order in which they are offered. */
import type { PluginConfigField, PluginProviderDescriptor } from '#shared/services/bots.ts'

/**
 * Five of the providers below hold this very array, so changing it in place would change all five.
 * Feishu's list copies the names.
 */
const COMMON_PLUGIN_TOOLS = [
  'PluginSendMessage',
  'PluginReplyMessage',
  'PluginGetGroupMessages',
  'PluginListGroups',
  'PluginSummarizeGroup',
  'PluginGetCurrentChatMessages',
]

/**
 * The six common names and twelve more. Whatever is added to the common list is offered on Feishu
 * as well.
 */
const FEISHU_PLUGIN_TOOLS = [
  ...COMMON_PLUGIN_TOOLS,
  'FeishuSendImage',
  'FeishuSendFile',
  'FeishuListChatMembers',
  'FeishuAtMember',
  'FeishuSendUrgent',
  'FeishuBitableListApps',
  'FeishuBitableListTables',
  'FeishuBitableListFields',
  'FeishuBitableGetRecords',
  'FeishuBitableCreateRecords',
  'FeishuBitableUpdateRecords',
  'FeishuBitableDeleteRecords',
]

/**
 * What a single field may set differently. Key and label are left out, since `field` takes them as
 * arguments.
 */
type FieldOptions = Partial<Pick<PluginConfigField, 'type' | 'required' | 'placeholder'>>
/**
 * The options are spread last and so win over the defaults. `field('appKey', 'dingtalk.appKey')`
 * gives the label 'plugin.dingtalk.appKey', type 'text' and required true; `wsRelayField` turns
 * the last into false.
 */
const field = (key: string, label: string, options: FieldOptions = {}): PluginConfigField => ({
  key,
  label: `plugin.${label}`,
  type: 'text',
  required: true,
  ...options,
})
/**
 * Stays required, as only the type is replaced.
 */
const secret = (key: string, label: string) => field(key, label, { type: 'secret' })

/** The address of a server of the user's own, which passes on what the platform tells it. */
const wsRelayField = field('wsUrl', 'wsUrl', { required: false, placeholder: 'wss://relay.example.com/ws' })

/**
 * The three of the group 'china' come first, then the three international ones. Each `type` is
 * also a key of `loadPlatform`, which has to name a loader for every type there is. WeCom,
 * Telegram and WhatsApp take the optional relay address: without one, `listenToRelay` lets the bot
 * send but hear nothing. The keys in `configSchema` are names under which values are kept, so
 * renaming one takes more than a change here.
 */
export const PLUGIN_PROVIDERS: PluginProviderDescriptor[] = [
  {
    type: 'feishu-bot',
    displayName: 'Feishu Bot',
    description: 'Lark/Feishu messaging bot (built-in WS)',
    icon: 'feishu',
    group: 'china',
    canStream: true,
    drawsMarkdown: true,
    builtin: true,
    tools: FEISHU_PLUGIN_TOOLS,
    configSchema: [
      field('appId', 'feishu.appId', { placeholder: 'cli_xxxxx' }),
      secret('appSecret', 'feishu.appSecret'),
    ],
  },
  {
    type: 'dingtalk-bot',
    displayName: 'DingTalk Bot',
    description: 'DingTalk messaging bot (built-in WS via Stream API)',
    icon: 'dingtalk',
    group: 'china',
    canStream: true,
    drawsMarkdown: false,
    builtin: true,
    tools: COMMON_PLUGIN_TOOLS,
    configSchema: [
      field('appKey', 'dingtalk.appKey'),
      secret('appSecret', 'dingtalk.appSecret'),
      field('cardTemplateId', 'dingtalk.cardTemplateId', {
        required: false,
        placeholder: 'AI streaming card template ID (optional)',
      }),
    ],
  },
  {
    type: 'wecom-bot',
    displayName: 'WeCom Bot',
    description: 'WeCom (企业微信) messaging bot',
    icon: 'wecom',
    group: 'china',
    canStream: false,
    drawsMarkdown: false,
    builtin: true,
    tools: COMMON_PLUGIN_TOOLS,
    configSchema: [
      field('corpId', 'wecom.corpId'),
      secret('secret', 'wecom.secret'),
      field('agentId', 'wecom.agentId'),
      wsRelayField,
    ],
  },
  {
    type: 'telegram-bot',
    displayName: 'Telegram Bot',
    description: 'Telegram messaging bot (needs WS relay)',
    icon: 'telegram',
    group: 'international',
    canStream: false,
    drawsMarkdown: false,
    builtin: true,
    tools: COMMON_PLUGIN_TOOLS,
    configSchema: [secret('botToken', 'telegram.botToken'), wsRelayField],
  },
  {
    type: 'discord-bot',
    displayName: 'Discord Bot',
    description: 'Discord messaging bot (built-in Gateway WS)',
    icon: 'discord',
    group: 'international',
    canStream: false,
    drawsMarkdown: true,
    builtin: true,
    tools: COMMON_PLUGIN_TOOLS,
    configSchema: [secret('botToken', 'discord.botToken')],
  },
  {
    type: 'whatsapp-bot',
    displayName: 'WhatsApp Bot',
    description: 'WhatsApp Cloud API bot (needs WS relay)',
    icon: 'whatsapp',
    group: 'international',
    canStream: false,
    drawsMarkdown: false,
    builtin: true,
    tools: COMMON_PLUGIN_TOOLS,
    configSchema: [
      field('phoneNumberId', 'whatsapp.phoneNumberId'),
      secret('accessToken', 'whatsapp.accessToken'),
      wsRelayField,
    ],
  },
]

/**
 * Takes any string, and answers undefined for a type that is not in the list. What it finds is the
 * shared entry itself, not a copy.
 */
export const findProvider = (type: string) => PLUGIN_PROVIDERS.find((provider) => provider.type === type)
