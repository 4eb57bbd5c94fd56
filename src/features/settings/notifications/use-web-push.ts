/*
 * Joins the browser's push subscription to the user interface. One query reads the status through
 * webPushService, and switching push on or off invalidates it, so the buttons follow the browser's
 * real state and not a local flag.
 */
import { queryOptions, useQuery } from '@tanstack/react-query'
import { getEdgeErrorMessage } from '@/foundation/backend/edge-functions'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { webPushService } from './web-push-service'

const BLOCKED =
  'Your browser is blocking notifications for this site. Open the padlock icon in the address bar → Site settings → Notifications → Allow, then try again.'
const DISMISSED = 'The permission prompt was dismissed. Click Enable push again and choose Allow.'

const statusQuery = queryOptions({
  queryKey: ['web-push'],
  // The order matters: getCurrentSubscription waits for an active service worker, which may never
  // come if initialize failed, so the && skips it and the query can still settle.
  queryFn: async () => {
    const isSupported = await webPushService.initialize()
    return {
      isSupported,
      isSubscribed: isSupported && (await webPushService.getCurrentSubscription()) !== null,
    }
  },
  refetchOnMount: 'always',
})

export function useWebPush() {
  const status = useQuery(statusQuery)
  const subscribe = useAppMutation({
    mutationFn: async () => {
      // False means that permission was not granted. It becomes an error so that the toast
      // appears: 'denied' gives the steps for unblocking, anything else asks for another try.
      if (await webPushService.subscribe()) return
      throw new Error(Notification.permission === 'denied' ? BLOCKED : DISMISSED)
    },
    invalidates: [statusQuery.queryKey],
    errorToast: (error) => ({
      title: 'Could not enable push notifications',
      description: getEdgeErrorMessage(error, DISMISSED),
    }),
  })
  const unsubscribe = useAppMutation({
    mutationFn: () => webPushService.unsubscribe(),
    invalidates: [statusQuery.queryKey],
    errorToast: 'Could not disable push notifications',
  })
  const test = useAppMutation({
    mutationFn: () => webPushService.sendTest('Test', 'Push notifications are working 🎉'),
    errorToast: 'Could not send the test',
  })
  return {
    isSupported: status.data?.isSupported ?? false,
    isSubscribed: status.data?.isSubscribed ?? false,
    isLoading: status.isPending || subscribe.isPending || unsubscribe.isPending,
    isTesting: test.isPending,
    // These wrappers take no arguments, so the click event from a button is not passed on as
    // mutation input.
    subscribe: () => subscribe.mutate(),
    unsubscribe: () => unsubscribe.mutate(),
    testNotification: () => test.mutate(),
  }
}
