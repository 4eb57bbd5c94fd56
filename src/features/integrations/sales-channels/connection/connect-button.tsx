/*
 * Starts a channel's connection from one button. Shopify needs the shop's domain first, so a
 * dialog asks for it; other providers go straight to startConnection, which leaves the app.
 */
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { Button } from '@/ui/button'
import { usePromptDialog } from '@/ui/use-prompt-dialog'
import { showChannelFailure } from '../channel-failure'
import { EXAMPLE_SHOP_DOMAIN } from '../channel-settings'
import { startConnection } from './connection-service'

interface ConnectButtonProps {
  provider: string
  /**
   * Disables the button and gives the reason in its title.
   */
  hasIssues?: boolean
  isAgain?: boolean
}

export function ConnectButton({ provider, hasIssues, isAgain }: ConnectButtonProps) {
  const { prompt, dialog } = usePromptDialog()
  const start = useStoreMutation({
    mutationFn: startConnection,
    errorToast: false,
    // Takes the place of the generic error toast, so that an unavailable channel gets its own
    // wording.
    onError: (error) =>
      showChannelFailure(error, provider, 'Error', error.message || 'Failed to start the connection.'),
  })

  async function connect() {
    if (provider !== 'shopify') return start.mutate({ provider })
    const answer = await prompt({
      title: 'Connect Shopify',
      label: 'Shopify store domain',
      message: 'Enter your Shopify store domain to connect.',
      placeholder: EXAMPLE_SHOP_DOMAIN,
      confirmLabel: 'Connect',
    })
    // No answer, or only spaces, starts nothing.
    if (answer?.trim()) start.mutate({ provider, shop: answer.trim() })
  }

  return (
    <>
      <Button
        busy={start.isPending}
        disabled={hasIssues}
        title={hasIssues ? 'Resolve the configuration issues above first.' : undefined}
        onClick={connect}
      >
        {isAgain ? 'Connect again' : 'Connect'}
      </Button>
      {dialog}
    </>
  )
}
