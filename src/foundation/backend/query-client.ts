import { QueryClient } from '@tanstack/react-query'

/** The program's one cache of backend reads. It is emptied when another person signs in. */
export const appQueryClient = new QueryClient({
  defaultOptions: {
    queries: {
      staleTime: 5 * 60_000,
      gcTime: 30 * 60_000,
      refetchOnWindowFocus: false,
      retry: 1,
      // A device without a network may still reach a backend of its own; where it doesn't, the read has to fail, not rest.
      networkMode: 'always',
      refetchOnReconnect: true,
    },
    mutations: { networkMode: 'always' },
  },
})
