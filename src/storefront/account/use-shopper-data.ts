import { useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect } from 'react'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { toast, toastError } from '@/ui/toast'
import { useShopper } from './use-shopper'

interface ShopperData<Data> {
  name: string
  /** The guest's local storage key, watched for changes in other tabs. */
  storageKey: string
  load: (signedIn: boolean) => Promise<Data>
  loadFailure: string
}

interface Change<Data> {
  /** Makes the change and returns the data after it. */
  run: (signedIn: boolean) => Data | Promise<Data>
  failure: string
  success?: { title: string; description: string }
}

/** A list that a guest keeps in local storage and a signed-in shopper on the backend. Changes run one at a time. */
export function useShopperData<Data>({ name, storageKey, load, loadFailure }: ShopperData<Data>) {
  const { isReady, userId } = useShopper()
  const queryClient = useQueryClient()
  const queryKey = ['shopper', userId ?? 'guest', name]
  const { data, isPending, isError, refetch } = useQuery({
    queryKey,
    queryFn: () => load(userId !== null),
    enabled: isReady,
    staleTime: 30_000,
    refetchOnWindowFocus: true,
  })

  useEffect(() => {
    const onStorage = (event: StorageEvent) => event.key === storageKey && void refetch()
    window.addEventListener('storage', onStorage)
    return () => window.removeEventListener('storage', onStorage)
  }, [storageKey, refetch])

  const mutation = useMutation({
    scope: { id: name },
    mutationFn: async ({ run }: Change<Data>) => {
      const changed = await run(userId !== null)
      // A load that started earlier must not overwrite the change.
      await queryClient.cancelQueries({ queryKey })
      queryClient.setQueryData(queryKey, changed)
    },
    onSuccess: (_, { success }) => success && toast({ ...success, variant: 'success' }),
    onError: (error, { failure }) => {
      toastError('Error', getErrorMessage(error, failure))
      void queryClient.invalidateQueries({ queryKey })
    },
  })
  const changeFailure = mutation.isError ? getErrorMessage(mutation.error, mutation.variables.failure) : null

  return {
    data,
    isLoading: isPending || mutation.isPending,
    error: isError ? loadFailure : changeFailure,
    refresh: async () => void (await refetch()),
    /** Reports its failure in a toast, then rejects. */
    changeOrThrow: mutation.mutateAsync,
    change: (change: Change<Data>) => mutation.mutateAsync(change).catch(() => undefined),
  }
}
