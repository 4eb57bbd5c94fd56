/*
 * Finishes a connection when the browser comes back from a consent page. On mount it reads the
 * return from the address, asks for an account ID unless the provider is Shopify, and sends the
 * code through finishConnection. A toast tells the outcome, and success refreshes the channel
 * list.
 */
import { useEffect, useEffectEvent, useRef } from 'react'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { channelLabel } from '@/services/integrations/sales-channels'
import { toast } from '@/ui/toast'
import { usePromptDialog } from '@/ui/use-prompt-dialog'
import { CHANNELS_KEY } from '../channels-service'
import { readChannelReturn } from './channel-return'
import { finishConnection, redirectUri } from './connection-service'

const fail = (title: string, description: string) =>
  void toast({ variant: 'destructive', title, description })

/** Completes a return from a channel's consent page; the page then clears the query. Returns the dialog to render. */
export function useChannelReturn(storeId: string) {
  const { prompt, dialog } = usePromptDialog()
  const finish = useStoreMutation({
    mutationFn: finishConnection,
    invalidates: [CHANNELS_KEY],
    successToast: (_, { provider }) => ({
      variant: 'success',
      title: `${channelLabel(provider)} connected`,
      description: `Your catalog will sync ${provider === 'shopify' ? 'to Shopify ' : ''}on schedule. Configure cadence below.`,
    }),
    errorToast: false,
    onError: (error) => fail('Connection failed', error.message || 'Could not complete the connection.'),
  })

  // As an effect event it reads the current `storeId` and `prompt`, though the effect below has no
  // dependencies.
  const takeReturn = useEffectEvent(async () => {
    const channelReturn = readChannelReturn(new URLSearchParams(location.search), storeId)
    // An ordinary visit without a return ends here, without a toast.
    if (!channelReturn) return
    const { provider, code, state, shop, params } = channelReturn
    if (provider === 'shopify') {
      if (!shop) return fail('Connection not completed', 'Could not determine the Shopify store domain.')
      // Shopify signs the parameters of the query, so they go along as they came, next to the
      // hmac.
      return finish.mutate({ provider, code, shop, hmac: params.hmac ?? '', params })
    }
    const channel = channelLabel(provider)
    const label = provider === 'google' ? 'Google Merchant Center account ID' : 'Meta Catalog ID'
    const answer = await prompt({
      title: `Connect ${channel}`,
      label,
      message: `Enter your ${label} to finish connecting:`,
      confirmLabel: 'Connect',
    })
    const account_id = answer?.trim()
    // A cancelled or blank prompt stops here, and the code is never sent.
    if (!account_id)
      return fail('Connection not completed', `An account ID is required to connect ${channel}.`)
    finish.mutate({ provider, code, state, redirect_uri: redirectUri(), account_id })
  })

  // A code is good for one exchange, and strict mode mounts twice.
  const isTaken = useRef(false)
  // The flag is set without waiting for takeReturn, which may still be at its prompt when the
  // second mount comes.
  useEffect(() => {
    if (!isTaken.current) void takeReturn()
    isTaken.current = true
  }, [])
  return dialog
}
