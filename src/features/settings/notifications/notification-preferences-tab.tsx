/*
 * Draws a table of notification events against channels, with a switch in each cell that saves as
 * soon as it is flipped. One query loads the store's stored preferences, and each row looks up its
 * own entry by event key. A switch saves through its own mutation and then invalidates
 * 'notification-preferences', so the table is redrawn from what the backend holds. These choices
 * belong to the store, whereas the push button in the heading concerns the current browser.
 */
import { queryOptions, useQuery } from '@tanstack/react-query'
import { PERMISSIONS } from '@/foundation/auth/permissions'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import {
  getMerchantNotificationPrefs,
  type NotificationChannel,
  setMerchantNotificationPref,
} from '@/services/notifications/notifications'
import { QueryState } from '@/shared/lists/query-state'
import { ReadOnlyWithout } from '@/shared/rights/read-only'
import { Notice } from '@/ui/notice'
import { ToggleSwitch } from '@/ui/toggle-switch'
import { SectionHeading } from '../section-heading'
import { MERCHANT_NOTIFICATION_EVENTS } from './notification-events'
import { PushToggle } from './push-toggle'

/**
 * The order here is the order of the columns, for the header and the rows alike. The const
 * assertion keeps each channel a literal type, which lets `${channel}_enabled` below be checked as
 * a real column name: in_app gives in_app_enabled.
 */
const CHANNELS = [
  { channel: 'in_app', name: 'In-app' },
  { channel: 'email', name: 'Email' },
  { channel: 'push', name: 'Push' },
] as const

/**
 * The store id leads the key, so each store has its own cache entry and switching stores can't
 * show another store's choices.
 */
const preferencesQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'notification-preferences'],
    queryFn: () => getMerchantNotificationPrefs(storeId),
  })

export function NotificationPreferencesTab() {
  const query = useQuery(preferencesQuery(useStoreId()))
  return (
    <div className="flex flex-col gap-4">
      <SectionHeading
        title="Notification preferences"
        description="Choose which events alert the people of this store, and how. It is the same for everybody; changes save automatically."
        actions={<PushToggle />}
      />
      <Notice>
        In-app alerts appear in the notification bell in the top bar. Email alerts send to your store contact
        address, or to the owner if there is none. Push alerts appear in this browser once you enable push
        above, which is only for you.
      </Notice>
      <QueryState query={query} errorTitle="Failed to load notification preferences">
        {(preferences) => (
          <ReadOnlyWithout permissions={[PERMISSIONS.MANAGE_SETTINGS]}>
            <table className="w-full text-sm">
              <thead>
                <tr className="border-line border-b text-ink-soft text-xs [&>th]:py-2 [&>th]:font-medium">
                  <th scope="col" className="text-left">
                    Event
                  </th>
                  {CHANNELS.map(({ name }) => (
                    <th key={name} scope="col" className="w-13 sm:w-24">
                      {name}
                    </th>
                  ))}
                </tr>
              </thead>
              <tbody className="divide-y divide-line-soft">
                {MERCHANT_NOTIFICATION_EVENTS.map(({ key, label, hint }) => {
                  // Undefined when nothing is stored for this event, in which case its three
                  // switches show as on. The ?? below replaces null and undefined alone, so a
                  // stored false stays off.
                  const storedPreference = preferences.find(({ event_key }) => event_key === key)
                  return (
                    <tr key={key}>
                      <th scope="row" className="py-2.5 pr-2 text-left font-normal">
                        <p className="font-medium">{label}</p>
                        <p className="text-ink-faint text-xs">{hint}</p>
                      </th>
                      {CHANNELS.map(({ channel, name }) => (
                        <td key={channel}>
                          <PreferenceSwitch
                            label={`${label}: ${name}`}
                            eventKey={key}
                            channel={channel}
                            isOn={storedPreference?.[`${channel}_enabled`] ?? true}
                          />
                        </td>
                      ))}
                    </tr>
                  )
                })}
              </tbody>
            </table>
          </ReadOnlyWithout>
        )}
      </QueryState>
    </div>
  )
}

interface PreferenceSwitchProps {
  label: string
  eventKey: string
  channel: NotificationChannel
  isOn: boolean
}

/** Each switch writes its own column, so quick clicks in one row can't overwrite each other. */
function PreferenceSwitch({ label, eventKey, channel, isOn }: PreferenceSwitchProps) {
  // Each cell has its own mutation, so saving one switch leaves the others free to be used.
  const save = useStoreMutation({
    // The hook supplies the store id; the second argument is the new position, which ToggleSwitch
    // hands straight to save.mutate.
    mutationFn: (storeId, enabled: boolean) =>
      setMerchantNotificationPref(storeId, eventKey, channel, enabled),
    invalidates: [['notification-preferences']],
    errorToast: 'Could not save',
  })
  // While there is a pending input, it takes precedence over the stored value. It must be ?? and
  // not ||, because a pending false, from switching off, would otherwise fall back to the old
  // true.
  return (
    <div className="flex justify-center">
      <ToggleSwitch
        aria-label={label}
        checked={save.pendingInput ?? isOn}
        busy={save.isPending}
        onCheckedChange={save.mutate}
      />
    </div>
  )
}
