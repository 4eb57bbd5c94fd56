/*
 * Sorts the flat settings row of a store into one status object for each connector. The screens
 * thus get plain booleans and nulls, and need not tell a missing row from a missing column.
 */
import type { IntegrationSettings } from '@/services/settings/store-settings-service'

export interface KlaviyoStatus {
  connected: boolean
  authMode: string | null
  accountId: string | null
  defaultListId: string | null
}

export interface QuickBooksStatus {
  connected: boolean
  realmId: string | null
  connectedAt: string | null
  lastSyncAt: string | null
}

/**
 * Enabled and configured are separate facts for each channel: one comes from the channel's own
 * switch, the other from whether its provider is set up. Either can be true without the other.
 */
export interface NotificationSendersStatus {
  provider: string | null
  smsEnabled: boolean
  smsConfigured: boolean
  emailEnabled: boolean
  emailConfigured: boolean
  twilioFromNumber: string | null
  resendFromEmail: string | null
  resendFromName: string | null
  resendReplyTo: string | null
}

interface ConnectorStatuses {
  klaviyo: KlaviyoStatus
  quickbooks: QuickBooksStatus
  notifications: NotificationSendersStatus
}

/** A store without a row has connected nothing. */
export function connectorStatuses(row: Partial<IntegrationSettings> = {}): ConnectorStatuses {
  // Comparing with true makes null and undefined count as off, and ?? null folds undefined into
  // null. With the default empty row, each flag is therefore false and each other value null.
  return {
    klaviyo: {
      connected: row.klaviyo_enabled === true,
      authMode: row.klaviyo_auth_mode ?? null,
      accountId: row.klaviyo_account_id ?? null,
      defaultListId: row.klaviyo_default_list_id ?? null,
    },
    quickbooks: {
      connected: row.quickbooks_enabled === true,
      realmId: row.quickbooks_realm_id ?? null,
      connectedAt: row.quickbooks_connected_at ?? null,
      lastSyncAt: row.quickbooks_last_sync_at ?? null,
    },
    notifications: {
      provider: row.notification_provider ?? null,
      smsEnabled: row.sms_enabled === true,
      smsConfigured: row.twilio_configured === true,
      emailEnabled: row.email_enabled === true,
      emailConfigured: row.resend_configured === true,
      twilioFromNumber: row.twilio_from_number ?? null,
      resendFromEmail: row.resend_from_email ?? null,
      resendFromName: row.resend_from_name ?? null,
      resendReplyTo: row.resend_reply_to ?? null,
    },
  }
}
