/*
 * Holds the state of the first-run tour and shares it through a context. Progress is read from
 * storage at the start and written back with each change, while whether the tour is showing lives
 * in memory alone.
 */
import { type ReactNode, useCallback, useEffect, useMemo, useState } from 'react'
import { useLocation } from 'react-router'
import {
  loadOnboardingState,
  OnboardingContext,
  type OnboardingState,
  saveOnboardingState,
} from '@/services/provisioning/onboarding'

const START_DELAY_MS = 2000
const FIRST_PAGES = ['/dashboard', '/app/dashboard', '/app']

/**
 * Fills in what storage lacks and starts inactive, even if the tour was open when the page was
 * last left.
 */
function initialState(): OnboardingState {
  const { isCompleted = false, isDismissed = false, completedSteps = [] } = loadOnboardingState()
  return { isActive: false, isCompleted, isDismissed, completedSteps }
}

/** Keeps how far the first-run tour is and begins it on the dashboard. */
export function OnboardingProvider({ children }: { children: ReactNode }) {
  const { pathname } = useLocation()
  const [state, setState] = useState(initialState)

  const startOnboarding = useCallback(() => setState((now) => ({ ...now, isActive: true })), [])

  useEffect(() => {
    const { isCompleted, isDismissed } = loadOnboardingState()
    // A tour that was completed or dismissed doesn't begin by itself again; `startOnboarding` can
    // still open it.
    if (isCompleted || isDismissed || state.isActive || !FIRST_PAGES.includes(pathname)) return
    // Leaving the dashboard meanwhile doesn't call it off.
    setTimeout(startOnboarding, START_DELAY_MS)
  }, [pathname, state.isActive, startOnboarding])

  const value = useMemo(() => {
    const change = (next: Partial<OnboardingState>) => {
      // `isActive` is split off here so that it reaches the state but not storage.
      const { isActive, ...kept } = { ...state, ...next }
      setState({ isActive, ...kept })
      saveOnboardingState(kept)
    }
    return {
      state,
      startOnboarding,
      // The set keeps a repeated step from being listed twice: ['a', 'b'] plus 'a' stays ['a',
      // 'b'].
      completeStep: (step: string) =>
        change({ completedSteps: [...new Set([...state.completedSteps, step])] }),
      completeOnboarding: () => change({ isActive: false, isCompleted: true }),
      closeOnboarding: () => change({ isActive: false, isDismissed: true }),
    }
  }, [state, startOnboarding])
  return <OnboardingContext value={value}>{children}</OnboardingContext>
}
