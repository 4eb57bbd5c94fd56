/*
 * Offers the push actions that fit the state of this browser, as useWebPush reports it.
 */
import { Bell, BellOff } from 'lucide-react'
import { Button } from '@/ui/button'
import { useWebPush } from './use-web-push'

export function PushToggle() {
  const push = useWebPush()
  // Must come first: until the status has loaded, isSupported reads false, and the "Not supported"
  // text would show too early.
  if (push.isLoading) return <Button busy>Loading…</Button>
  if (!push.isSupported) return <p className="text-ink-faint text-sm">Not supported in this browser</p>
  if (!push.isSubscribed) {
    return (
      <Button variant="primary" icon={<Bell />} onClick={push.subscribe}>
        Enable push
      </Button>
    )
  }
  return (
    <>
      <Button icon={<BellOff />} onClick={push.unsubscribe}>
        Disable push
      </Button>
      <Button busy={push.isTesting} onClick={push.testNotification}>
        Test
      </Button>
    </>
  )
}
