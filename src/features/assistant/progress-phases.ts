export interface ProgressPhase {
  label: string
  /** Seconds after sending from which it is the current one. */
  at: number
}

const CHANGE =
  /\b(create|make|draft|set up|setup|add|issue|run|launch|start|propose|build|generate|organise|organize|tag|rename|move|group|retire|rotate)\b/i
const OFFER =
  /\b(promo|promotion|sale|discount|gift card|giftcard|voucher|pricing|price rule|markdown|clearance|reward)\b/i
const STANDING =
  /\b(every|weekly|daily|each week|each day|keep|from now on|automatically|ongoing|recurring|whenever)\b/i
const DATA =
  /\b(sales|revenue|orders|trend|trending|performance|how are|how is|how has|how have|best|worst|top|slow|dormant|stock|inventory|customers|report)\b/i

const phases = (bySecond: Record<number, string>): ProgressPhase[] =>
  Object.entries(bySecond).map(([at, label]) => ({ label, at: Number(at) }))

/** The answer isn't streamed, so the steps are guessed from the question's words. */
export function progressPhasesFor(question: string, assistantName: string): ProgressPhase[] {
  const request = 'Understanding what you asked for'
  const checking = 'Checking your store data'
  const finishing = 'Finishing up'
  if (STANDING.test(question))
    return phases({ 0: request, 3: checking, 8: 'Setting up the standing rule', 14: finishing })
  if (CHANGE.test(question) && OFFER.test(question)) {
    return phases({
      0: request,
      3: checking,
      8: 'Preparing the draft for your approval',
      15: 'Designing the banner artwork',
      45: finishing,
    })
  }
  if (CHANGE.test(question))
    return phases({ 0: request, 3: 'Finding the right products', 9: 'Making the change', 20: finishing })

  const understanding = 'Understanding your question'
  const writing = `Writing ${assistantName}'s answer`
  return DATA.test(question)
    ? phases({ 0: understanding, 2: 'Reading your store data', 6: 'Working out what it means', 10: writing })
    : phases({ 0: understanding, 2: 'Finding the relevant guidance', 6: writing })
}
