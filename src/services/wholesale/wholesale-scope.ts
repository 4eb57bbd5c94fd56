import { queryOptions } from '@tanstack/react-query'

export const NEWEST_FIRST = { ascending: false }

/** A step of the trade shows on several pages, so every wholesale write invalidates this whole prefix. */
export const WHOLESALE_KEY = ['wholesale']

export const wholesaleQuery = <Data>(
  storeId: string,
  key: unknown[],
  read: (storeId: string) => Promise<Data>,
) =>
  queryOptions({ queryKey: [storeId, ...WHOLESALE_KEY, ...key], queryFn: () => read(storeId), staleTime: 0 })
