/** In the picker's order; the first is the default. */
export const BROADCAST_KINDS = [
  { value: 'announcement', label: 'Announcement', hint: 'Something they should know about' },
  { value: 'feature_launch', label: 'New feature', hint: 'A capability they can start using' },
  { value: 'maintenance', label: 'Planned maintenance', hint: 'Work you have scheduled, with a window' },
  { value: 'incident', label: 'Service incident', hint: 'Something is wrong right now' },
  {
    value: 'policy_update',
    label: 'Policy update',
    hint: 'Terms, pricing or how something works is changing',
  },
  { value: 'billing_notice', label: 'Billing notice', hint: 'Invoices, renewals or a payment problem' },
  { value: 'security_notice', label: 'Security notice', hint: 'Something they should do to stay safe' },
  { value: 'onboarding_tip', label: 'Getting started tip', hint: 'Help getting more from what they have' },
  { value: 'other', label: 'Something else', hint: 'Name it yourself' },
]
