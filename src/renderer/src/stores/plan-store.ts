/** The plans that plan mode produces. Memory changes at once; the database follows without anyone waiting. */
import { nanoid } from 'nanoid'
import { create } from 'zustand'
import { toRecord } from '#shared/columns.ts'
import { type PlanPatch, type PlanRow, planColumns } from '#shared/stored-records.ts'
import { createBackgroundWriter, hasSession } from '../base/ipc/background-writes.ts'
import { ipcClient } from '../base/ipc/ipc-client.ts'

export type PlanStatus = 'drafting' | 'approved' | 'rejected' | 'implementing' | 'completed'

export interface Plan {
  id: string
  sessionId: string
  title: string
  status: PlanStatus
  filePath?: string
  content?: string
  /** The summary in a structured form, as JSON text. */
  specJson?: string
  createdAt: number
  updatedAt: number
}

export interface PlanState {
  /** Loaded plans first, the one that changed last at the top; then the new ones as they came. */
  plans: Record<string, Plan>
}

type PlanFields = Partial<Omit<Plan, 'id' | 'sessionId' | 'createdAt' | 'updatedAt'>>

export interface PlanActions {
  loadPlansFromDb(): Promise<void>
  createPlan(
    sessionId: string,
    title: string,
    options?: Pick<PlanFields, 'status' | 'filePath' | 'content' | 'specJson'>,
  ): Plan
  /** A field that the patch holds as undefined is removed. */
  updatePlan(id: string, patch: PlanFields): void
  approvePlan(id: string): void
  rejectPlan(id: string): void
  startImplementing(id: string): void
  completePlan(id: string): void
  deletePlan(id: string): void
  /** Brings back a deleted plan. */
  restorePlan(plan: Plan): void
  /** The plan to show and to go on with, the one that changed last: an agent that plans anew must not write over the plan before it. */
  getPlanBySession(sessionId: string): Plan | undefined
}

export const usePlanStore = create<PlanState & PlanActions>()((set, get) => {
  const writer = createBackgroundWriter('plan', (id) => {
    const plan = get().plans[id]
    return plan && savePlan(plan)
  })

  /** A plan that this window does not know is still changed in the database. */
  const changePlan = (id: string, patch: PlanFields) => {
    const updatedAt = Date.now()
    set((state) => {
      const plan = state.plans[id]
      return plan ? { plans: { ...state.plans, [id]: { ...plan, ...patch, updatedAt } } } : state
    })
    const stored = { ...withNulls(patch), updatedAt }
    writer.write(id, () => ipcClient.invoke('DbService.updatePlan', { id, patch: stored }))
  }

  return {
    plans: {},

    async loadPlansFromDb() {
      const asked = get().plans
      try {
        const rows = await ipcClient.invoke('DbService.listPlans')
        const loaded = Object.fromEntries(rows.map((row) => [row.id, rowToPlan(row)]))
        set(({ plans }) => {
          const newer = Object.entries(plans).filter(([id, plan]) => plan !== asked[id])
          return { plans: { ...loaded, ...Object.fromEntries(newer) } }
        })
      } catch (error) {
        console.error('[PlanStore] Failed to load from DB:', error)
      }
    },

    createPlan(sessionId, title, options) {
      const now = Date.now()
      const plan: Plan = {
        status: 'drafting',
        ...options,
        id: nanoid(),
        sessionId,
        title,
        createdAt: now,
        updatedAt: now,
      }
      get().restorePlan(plan)
      return plan
    },
    restorePlan(plan) {
      set(({ plans }) => ({ plans: { ...plans, [plan.id]: plan } }))
      writer.write(plan.id, () => ipcClient.invoke('DbService.createPlan', plan))
    },

    updatePlan: changePlan,
    approvePlan: (id) => changePlan(id, { status: 'approved' }),
    rejectPlan: (id) => changePlan(id, { status: 'rejected' }),
    startImplementing: (id) => changePlan(id, { status: 'implementing' }),
    completePlan: (id) => changePlan(id, { status: 'completed' }),

    deletePlan(id) {
      set(({ plans: { [id]: _deleted, ...plans } }) => ({ plans }))
      writer.remove(id, () => ipcClient.invoke('DbService.deletePlan', id))
    },

    getPlanBySession: (sessionId) =>
      Object.values(get().plans)
        .filter((plan) => plan.sessionId === sessionId)
        .toSorted((one, other) => one.updatedAt - other.updatedAt)
        .at(-1),
  }
})

async function savePlan(plan: Plan): Promise<unknown> {
  // A run may outlive its session, whose plans are then no longer stored.
  if (!(await hasSession(plan.sessionId))) return
  const { id, title, status, filePath, content, specJson, updatedAt } = plan
  if (!(await ipcClient.invoke('DbService.getPlan', id)))
    return ipcClient.invoke('DbService.createPlan', plan)
  const patch = { ...withNulls({ title, status, filePath, content, specJson }), updatedAt }
  return ipcClient.invoke('DbService.updatePlan', { id, patch })
}

/** In the database a field is cleared by null; undefined would keep the old value and bring it back. */
function withNulls(fields: PlanFields): PlanPatch {
  const patch: PlanPatch = { ...fields }
  for (const name of ['filePath', 'content', 'specJson'] as const) {
    if (name in fields) patch[name] = fields[name] ?? null
  }
  return patch
}

function rowToPlan(row: PlanRow): Plan {
  return { ...toRecord(planColumns, row), status: row.status as PlanStatus }
}
