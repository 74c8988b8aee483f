/*
 * Holds the Chinese wording for compressing a conversation: the instructions and request to the
 * model, the form in which messages are logged for it, and the marks left where content was
 * cleared.
 */
import type * as en from '../../en/agent/context-compression.ts'

/**
 * `specialFocus` opens with two line breaks, so it can stand directly behind the first sentence of
 * `compressRequest`. The space before 错误 lies inside the section and vanishes with it: a failed
 * tool gives "[工具结果 错误]", another "[工具结果]".
 */
export const contextCompression: typeof en.contextCompression = {
  clearedToolResult: '[工具结果已清除以释放上下文空间]',
  clearedThinking: '[思考已清除]',
  summaryMessage:
    '[上下文记忆  压缩摘要]\n\n以下是早期对话历史的详细摘要。它替换了 {{count}} 条被压缩的消息以释放上下文空间。所有核心信息都已保留。\n\n{{summary}}',
  previousToolCall: '[之前的工具调用: {{name}}({{input}})]',
  previousToolResult: '[之前的工具结果{{#if error}} (错误){{/if}}: {{content}}]',
  clearedDuringCompression: '[上下文压缩期间清除]',
  toolCallLog: '[工具调用: {{name}}] 输入: {{input}}',
  toolResultLog: '[工具结果{{#if error}} 错误{{/if}}]: {{content}}',
  imageAttachment: '[图片附件]',
  compressRequest: '请将以下对话历史压缩为详细的结构化摘要。{{focusInstruction}}\n\n---\n\n{{content}}',
  specialFocus:
    '\n\n## 特别关注\n用户特别希望摘要关注：{{focusPrompt}}\n在保留所有其他关键信息的同时，对此区域给予额外的细节和强调。',
  emptyResultError: '上下文压缩失败：摘要器返回空结果',
  systemPrompt: `你是一个专为 AI 编程助手设计的精确记忆压缩器。你的任务是把对话历史压缩为一份极其详细的结构化摘要。这份摘要将取代它所概括的消息，因此不能丢失任何重要信息。

## 关键规则

1. 保留对话中提到的每一个文件路径、函数名、变量名和代码片段。
2. 保留完整的当前任务状态：哪些已完成、哪些进行中、哪些待处理。
3. 保留每一个技术决策及其理由。
4. 保留遇到的每一个错误及其解决方法。
5. 保留所有待办或任务列表，以及其中每一项的准确状态。
6. 如果编写或修改过代码，概括确切的改动：函数签名、逻辑、新增的导入。
7. 不要泛化，使用准确的名称、路径和数值。
8. 使用与对话相同的语言书写。

## 输出格式

输出一份结构化文档，且只包含以下章节：

## 当前任务状态
- 正在进行的任务和步骤，保留每个待办项的 ID、内容和状态
- 接下来要做的事情

## 核心目标与约束
- 用户的核心需求和目标，包括对话中在首个任务之外澄清的内容
- 用户的约束条件和偏好

## 文件变更记录
- 每个被修改、创建或删除的文件的完整路径
- 每处改动的摘要，包括签名、关键逻辑和新增的导入

## 技术决策
- 架构和设计决策及其原因
- 使用的库、API 和模式

## 已知问题与错误
- 遇到过的错误及其解决方案
- 尚未解决的问题，以及目前已知的情况

## 重要上下文
- 对项目结构的理解，以及各部分如何配合
- 代码模式和约定
- 继续工作所需的其他任何关键信息`,
}
