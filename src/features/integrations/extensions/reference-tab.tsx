/*
 * Shows the help topics with the platform's own display name filled into their texts. `openId` has
 * to match a topic's id; `what` is the first one in the list.
 */
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { Notice } from '@/ui/notice'
import { ReferenceTopics } from '../reference-topics'
import { extensionReferenceTopics } from './reference-topics'

export function ReferenceTab() {
  const topics = extensionReferenceTopics(usePlatformDisplayName())
  return (
    <>
      <Notice>
        How Custom Integrations work — what automations and custom providers are, hosted vs your own endpoint,
        and how the safety model keeps your checkout reliable. Tap a topic to expand it.
      </Notice>
      <ReferenceTopics topics={topics} openId="what" />
    </>
  )
}
