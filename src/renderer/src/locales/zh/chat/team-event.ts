/*
 * Chinese texts for team events in the chat.
 */
import type * as en from '../../en/chat/team-event.ts'

/**
 * The top level words a finished event, attempt the action itself: 团队已创建 against 创建团队.
 */
export const teamEvent: typeof en.teamEvent = {
  teamCreated: '团队已创建',
  taskCreated: '任务已创建',
  taskUpdated: '任务已更新',
  messageSent: '消息已发送',
  teamDeleted: '团队已解散',
  teammateSpawned: '队友已生成',
  attempt: {
    teamCreated: '创建团队',
    messageSent: '发送消息',
    teamDeleted: '解散团队',
    teammateSpawned: '生成队友',
  },
  failed: '失败',
  all: '所有人',
  tasksDone: '{{completed}}/{{total}} 个任务已完成',
  teammate: '队友',
}
