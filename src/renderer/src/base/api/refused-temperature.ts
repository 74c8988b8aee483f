/**
 * Some models take no temperature but their own, wherever they are served. What one has refused is not sent to it again.
 */
import type { RequestBody } from './request-body.ts'
import { type Failure, isBadRequest } from './request-error.ts'

const refusing = new Set<unknown>()

export const refusesTemperature = (model: string) => refusing.has(model)

const ABOUT_TEMPERATURE = /temperature/i

/** Answers whether the request may succeed without its temperature, after it failed with it. */
export function refuseTemperature(body: RequestBody, failure: Failure): boolean {
  if (!isBadRequest(failure) || !ABOUT_TEMPERATURE.test(failure.message)) return false
  const { model, temperature } = body.value
  if (temperature === undefined || refusing.has(model)) return false
  refusing.add(model)
  return true
}
