import { onlineManager, QueryCache, QueryClient } from '@tanstack/react-query'
import { isNetworkError } from '@/foundation/backend/backend-errors'
import { type ErrorToast, showErrorToast } from '@/foundation/backend/error-toast'
import { isServerSilent, watchServerSilence } from '@/foundation/runtime/server-silence'

declare module '@tanstack/react-query' {
  interface Register {
    /** `errorToast` reports a failed load that the page itself doesn't show. */
    queryMeta: { errorToast?: ErrorToast }
  }
}

// It takes every page for online at first, and would not notice that one loaded offline gets its connection back.
if (globalThis.navigator?.onLine === false) onlineManager.setOnline(false)

/** The app's one query cache. It is cleared when another user signs in. */
export const appQueryClient = new QueryClient({
  queryCache: new QueryCache({
    onError: (error, { meta }) => {
      if (meta?.errorToast) showErrorToast(error, meta.errorToast)
    },
  }),
  defaultOptions: {
    queries: {
      staleTime: 5 * 60_000,
      gcTime: 30 * 60_000,
      refetchOnWindowFocus: false,
      // While the server is out of reach, one notice says so and the page goes on waiting.
      retry: (failures, error) => (isNetworkError(error) ? failures < 2 || isServerSilent() : failures < 1),
      retryDelay: (failures) => Math.min(1000 * 2 ** failures, 4000),
      // An offline device may still reach a local backend; if it doesn't, the query should fail rather than pause.
      networkMode: 'always',
      refetchOnReconnect: true,
    },
    mutations: { networkMode: 'always' },
  },
})

watchServerSilence(() => {
  if (!isServerSilent())
    void appQueryClient.refetchQueries({
      type: 'active',
      predicate: ({ state }) => isNetworkError(state.error),
    })
})
