import { createContext, use } from 'react'
import type { DeploymentBranding } from '@/foundation/deployment/use-deployment-config'
import { settings } from '@/foundation/runtime/settings'

export const DEFAULT_ASSISTANT_NAME = 'Zov'
export const ASSISTANT_ASK_ENDPOINT = `${settings.platformApiUrl}/v1/assistant/ask`

/** The assistant's panel, which any screen of the back office can open. */
export interface AssistantPanelState {
  isOpen: boolean
  /** The floating button was dismissed on this device. */
  isLauncherHidden: boolean
  open(prefill?: string, options?: { expanded?: boolean }): void
  close(): void
  toggle(): void
  dismissLauncher(): void
  /** Incremented when `open` passes a prefill or options, so that the panel reads them. */
  prefillTick: number
  consumePrefill(): string | null
  consumeExpandIntent(): boolean
}

export const AssistantContext = createContext<AssistantPanelState | null>(null)

const doNothing = () => undefined

const STANDBY: AssistantPanelState = {
  isOpen: false,
  isLauncherHidden: true,
  open: doNothing,
  close: doNothing,
  toggle: doNothing,
  dismissLauncher: doNothing,
  prefillTick: 0,
  consumePrefill: () => null,
  consumeExpandIntent: () => false,
}

/** The panel; where there is none, one that stays closed. */
export function useAssistantPanel(): AssistantPanelState {
  return use(AssistantContext) ?? STANDBY
}

export function getAssistantName(branding?: DeploymentBranding): string {
  return branding?.assistant_name?.trim() || DEFAULT_ASSISTANT_NAME
}

export function assistantStorageKey(keyPrefix: string | null | undefined, suffix: string): string {
  const prefix = (keyPrefix ?? '').toLowerCase().replace(/[^a-z0-9]/g, '') || 'brellix'
  return `${prefix}_assistant_${suffix}`
}

export function isAssistantLauncherHidden(keyPrefix?: string | null): boolean {
  try {
    return localStorage.getItem(assistantStorageKey(keyPrefix, 'hidden')) === 'true'
  } catch {
    return false
  }
}
