import type { QueryClient } from '@tanstack/react-query'

/** Units and pictures are stored while an editor is open. Reading the catalogue after each would hold up the next. */
export function markListsOutdated(client: QueryClient, storeId: string): void {
  void client.invalidateQueries({ queryKey: [storeId, 'products'], refetchType: 'none' })
}

/** For the moment that the editor closes, saved or not. */
export function readOutdatedLists(client: QueryClient, storeId: string | null): void {
  void client.refetchQueries(
    { queryKey: [storeId, 'products'], type: 'active', predicate: ({ state }) => state.isInvalidated },
    { cancelRefetch: false },
  )
}
