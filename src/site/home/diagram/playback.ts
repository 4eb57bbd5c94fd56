/*
 * Works out what the diagram shows next, as functions that return a state and change none. advance
 * takes the following step and adds its amounts, or passes to startScenario once the scenario has
 * run out.
 */
import { ECOSYSTEM_SCENARIOS, type Scenario, type Step } from './ecosystem'

export interface Playback {
  scenario: Scenario
  step: Step
  previousLog: string
  orders: number
  settled: number
  /** Return on ad spend; unlike the other two counters it carries over between scenarios. */
  roas: number
}

const [FIRST] = ECOSYSTEM_SCENARIOS

export const OPENING: Playback = {
  scenario: FIRST,
  step: FIRST.steps[0],
  previousLog: 'system · idle',
  orders: 0,
  settled: 0,
  roas: 3.2,
}

export function startScenario(playback: Playback, scenario: Scenario): Playback {
  const [step] = scenario.steps
  // Returning the same object lets React skip the update, so a click on a scenario just begun
  // doesn't restart its timer.
  if (step === playback.step) return playback
  return { scenario, step, previousLog: playback.step.log, orders: 0, settled: 0, roas: playback.roas }
}

/**
 * Undefined after the last step, which is how callers recognise the end.
 */
const nextStep = ({ scenario, step }: Playback) => scenario.steps[scenario.steps.indexOf(step) + 1]

/** How long the shown step stays, in milliseconds. */
export const delayOf = (playback: Playback) => (nextStep(playback) ? 1350 : 2100)

export function advance(playback: Playback): Playback {
  const { scenario, orders, settled, roas } = playback
  const step = nextStep(playback)
  // Past the last scenario the lookup gives undefined and play returns to the first.
  if (!step)
    return startScenario(playback, ECOSYSTEM_SCENARIOS[ECOSYSTEM_SCENARIOS.indexOf(scenario) + 1] ?? FIRST)
  return {
    scenario,
    step,
    previousLog: playback.step.log,
    orders: orders + (step.adds?.orders ?? 0),
    settled: settled + (step.adds?.settled ?? 0),
    roas: Math.min(9.9, roas + (step.adds?.roas ?? 0)),
  }
}
