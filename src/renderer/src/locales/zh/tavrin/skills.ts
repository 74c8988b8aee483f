/*
 * Chinese texts for the skills panel and its dialogs for adding, deleting and editing a skill.
 */
import type * as en from '../../en/tavrin/skills.ts'

/**
 * In editSkill, frontmatter and description stay in English because the user has to find that very
 * field name in the skill's Markdown.
 */
export const skills: typeof en.skills = {
  loading: '加载中…',
  availableSkills: '可用技能',
  addSkill: {
    title: '添加技能',
    description: '创建一个新的技能，AI 可以在会话中调用它来执行特定任务。',
    nameLabel: '技能名称',
    namePlaceholder: '例如：my-custom-skill',
    nameRequired: '请输入技能名称',
    descLabel: '技能描述',
    descPlaceholder: '简要描述这个技能的用途',
    contentLabel: '技能内容',
    contentPlaceholder: '输入技能的详细说明和指令…',
    defaultDescription: '自定义技能',
    createFailed: '创建技能失败',
    cancel: '取消',
    create: '创建',
  },
  deleteSkill: {
    title: '删除技能',
    description: '确定要删除技能「{{name}}」吗？此操作不可撤销。',
    cancel: '取消',
    confirm: '删除',
  },
  editSkill: {
    title: '编辑技能',
    description: '编辑技能的 Markdown 内容。修改 frontmatter 中的 description 字段可以更新技能描述。',
    contentRequired: '技能内容不能为空',
    updateFailed: '更新技能失败',
    cancel: '取消',
    save: '保存',
  },
}
