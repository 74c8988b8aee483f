/*
 * Chinese texts for the quick settings: provider, main and fast model, temperature, token limit
 * and theme, with a way to the full settings.
 */
import type * as en from '../../en/settings/dialog.ts'

export const dialog: typeof en.dialog = {
  title: '快速设置',
  subtitle: '快速切换模型和调整参数',
  provider: 'AI 服务商',
  selectProvider: '选择服务商',
  model: '模型',
  selectModel: '选择模型',
  selectFastModel: '选择快速模型',
  noModels: '暂无可用模型',
  fastModel: '快速模型',
  fastModelDesc: '用于标题生成和子代理任务',
  noProvidersEnabled: '尚未启用任何 AI 服务商',
  configureProviders: '配置服务商',
  temperature: '温度',
  maxTokens: '最大 Token 数',
  theme: '主题',
  openFullSettings: '打开完整设置',
}
