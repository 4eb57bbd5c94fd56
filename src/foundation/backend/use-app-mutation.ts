import { type QueryKey, useMutation, useQueryClient } from '@tanstack/react-query'
import { isUnanswered } from '@/foundation/backend/backend-errors'
import { type ErrorToast, isErrorHandled, showErrorToast } from '@/foundation/backend/error-toast'
import { type ToastRequest, toast } from '@/ui/toast'
import { useWhileShown } from '@/ui/use-while-shown'

/** A string is the title of a success toast; an object is shown as it stands. */
type SuccessToast = string | ToastRequest | false | undefined

/** Calling it a failure would have people enter the same again. */
const UNANSWERED: ToastRequest = {
  title: 'No answer from the server',
  description:
    'It may have been saved or sent all the same. Check your connection, and look before you try again.',
  variant: 'destructive',
}

type KeyOf<Value> = Value extends unknown ? keyof Value : never

/** Refuses fields that the write doesn't take, such as a form's new one that its service would leave out. */
type NoOthers<Values, Input> = Values extends object
  ? { [Key in Exclude<keyof Values, KeyOf<Input>>]: never }
  : unknown

export interface AppMutationOptions<Input, Result> {
  mutationFn: (input: Input) => Promise<Result>
  /** Prefixes of the query keys that the write outdates. It stays pending until those on screen have refetched. */
  invalidates?: readonly QueryKey[]
  /** In place of `invalidates` where the save doesn't wait for its lists: refetches them after one without an answer. */
  onUnanswered?: () => unknown
  successToast?: SuccessToast | ((result: Result, input: Input) => SuccessToast)
  /**
   * Left out, a general toast explains the error. With `false` the caller has to render `error` itself. A write that
   * outdates something and gets no answer has a toast of its own.
   */
  errorToast?: ErrorToast | ((error: Error, input: Input) => ErrorToast | undefined)
  /** Runs even if the component has unmounted; `mutate(input, { onSuccess })` doesn't, so navigate there. */
  onSuccess?: (result: Result, input: Input) => unknown
  /** Closes the dialog that the write was made in, once it has succeeded. Not called if that was closed before. */
  onClose?: () => unknown
  onError?: (error: Error, input: Input) => unknown
}

/**
 * A write with its cache invalidation and its toasts. Buttons call `mutate`; forms submit to `mutateAsync`.
 * Writes to the open store use `useStoreMutation`.
 */
export function useAppMutation<Input = void, Result = unknown>({
  mutationFn,
  invalidates = [],
  onUnanswered,
  successToast,
  errorToast,
  onSuccess,
  onClose,
  onError,
}: AppMutationOptions<Input, Result>) {
  const close = useWhileShown(onClose)
  const queryClient = useQueryClient()
  const refetch = () =>
    Promise.all(invalidates.map((queryKey) => queryClient.invalidateQueries({ queryKey })))

  const mutation = useMutation({
    // Invalidating here keeps the keys of the render that started the write, should the store change meanwhile.
    mutationFn: async (input: Input) => {
      try {
        const result = await mutationFn(input)
        await refetch()
        return result
      } catch (error) {
        // The write may have reached the backend all the same.
        void refetch()
        throw error
      }
    },
    onSuccess: async (result, input) => {
      await onSuccess?.(result, input)
      close()
      const message = typeof successToast === 'function' ? successToast(result, input) : successToast
      if (message) toast(typeof message === 'string' ? { title: message, variant: 'success' } : message)
    },
    onError: (error, input) => {
      if (isErrorHandled(error)) return onError?.(error, input)
      const message = typeof errorToast === 'function' ? errorToast(error, input) : errorToast
      const isDoubtful = (invalidates.length > 0 || onUnanswered !== undefined) && isUnanswered(error)
      if (isDoubtful) onUnanswered?.()
      showErrorToast(error, message !== false && isDoubtful ? UNANSWERED : message)
      return onError?.(error, input)
    },
  })
  const mutateAsync: <Values extends Input>(
    input: Values & NoOthers<Values, Input>,
    options?: Parameters<typeof mutation.mutateAsync>[1],
  ) => Promise<Result> = mutation.mutateAsync
  /** `pendingInput` tells a list which of its rows is busy. */
  return { ...mutation, mutateAsync, pendingInput: mutation.isPending ? mutation.variables : undefined }
}
