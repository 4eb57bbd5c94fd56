import { createContext } from 'react'
import { readLocal, writeLocal } from '@/foundation/runtime/local-storage'

export interface OnboardingState {
  /** The tour is on screen; never stored. */
  isActive: boolean
  isCompleted: boolean
  isDismissed: boolean
  completedSteps: string[]
}

export interface OnboardingContextValue {
  state: OnboardingState
  startOnboarding(): void
  completeStep(step: string): void
  completeOnboarding(): void
  closeOnboarding(): void
}

export const OnboardingContext = createContext<OnboardingContextValue | null>(null)

/** What is known of the first-run tour in this browser. */
export function loadOnboardingState(): Partial<OnboardingState> {
  try {
    return JSON.parse(readLocal('onboarding_state') ?? 'null') ?? {}
  } catch {
    return {}
  }
}

export function saveOnboardingState(state: Partial<OnboardingState>): void {
  writeLocal('onboarding_state', JSON.stringify(state))
}
