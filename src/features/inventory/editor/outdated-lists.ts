import type { QueryClient } from '@tanstack/react-query'

/** Units and images are saved while an editor is open; refetching the catalogue after each would delay the next. */
export function markListsOutdated(client: QueryClient, storeId: string): void {
  void client.invalidateQueries({ queryKey: [storeId, 'products'], refetchType: 'none' })
}

/** Refetches what `markListsOutdated` marked, once the editor closes. */
export function readOutdatedLists(client: QueryClient, storeId: string | null): void {
  void client.refetchQueries(
    { queryKey: [storeId, 'products'], type: 'active', predicate: ({ state }) => state.isInvalidated },
    { cancelRefetch: false },
  )
}
