import { queryOptions } from '@tanstack/react-query'
import { readConfirmedEmail } from '@/foundation/auth/password-service'

/** The signed-in person's address if it is proven, else null. */
export const confirmedEmailQuery = (userId: string | undefined) =>
  queryOptions({
    queryKey: ['confirmed-email', userId],
    queryFn: readConfirmedEmail,
    staleTime: Number.POSITIVE_INFINITY,
    gcTime: 0,
  })
