const LOOK_AGAIN_MS = 10 * 60_000

/** Others sell all the time, so each visit loads afresh, and a page that stays open does now and then. */
export const TODAYS_FIGURES = {
  staleTime: 0,
  refetchInterval: LOOK_AGAIN_MS,
  refetchOnWindowFocus: ({ state }: { state: { dataUpdatedAt: number } }) =>
    Date.now() - state.dataUpdatedAt > LOOK_AGAIN_MS,
}
