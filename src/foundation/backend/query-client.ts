import { onlineManager, QueryCache, QueryClient } from '@tanstack/react-query'
import { type ErrorToast, showErrorToast } from '@/foundation/backend/error-toast'

declare module '@tanstack/react-query' {
  interface Register {
    /** `errorToast` reports a failed load in a toast, besides the page's own failed state. */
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
      retry: 1,
      // An offline device may still reach a local backend; if it doesn't, the query should fail rather than pause.
      networkMode: 'always',
      refetchOnReconnect: true,
    },
    mutations: { networkMode: 'always' },
  },
})
