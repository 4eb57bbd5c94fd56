import { type AppMutationOptions, useAppMutation } from '@/foundation/backend/use-app-mutation'
import { useCurrentStore } from '@/foundation/store/use-store'

export interface StoreMutationOptions<Input, Result>
  extends Omit<AppMutationOptions<Input, Result>, 'mutationFn'> {
  mutationFn: (storeId: string, input: Input) => Promise<Result>
}

/** `useAppMutation` for the open store: its id is passed to `mutationFn` and put in front of each invalidated key. */
export function useStoreMutation<Input = void, Result = unknown>({
  mutationFn,
  invalidates = [],
  ...options
}: StoreMutationOptions<Input, Result>) {
  const { storeId } = useCurrentStore()
  return useAppMutation<Input, Result>({
    ...options,
    mutationFn: (input) =>
      storeId ? mutationFn(storeId, input) : Promise.reject(new Error('No store selected')),
    invalidates: invalidates.map((key) => [storeId, ...key]),
  })
}
