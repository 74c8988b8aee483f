/*
 * Gives each transport its label and icon; the record types make a transport without either a
 * compile error.
 */
import { Globe, type LucideIcon, SquareTerminal } from 'lucide-react'
import type { McpTransport } from '#shared/services/mcp.ts'

export const TRANSPORT_LABELS: Record<McpTransport, string> = {
  stdio: 'stdio',
  'streamable-http': 'Streamable HTTP',
  sse: 'SSE (Legacy)',
}

export const TRANSPORT_ICONS: Record<McpTransport, LucideIcon> = {
  stdio: SquareTerminal,
  'streamable-http': Globe,
  sse: Globe,
}

/**
 * Follows the order in which the labels are written above.
 */
export const TRANSPORTS = Object.keys(TRANSPORT_LABELS) as McpTransport[]
