/** The site's public mailboxes: captions by local part. */
export const MAILBOXES = {
  support: 'Support & general inquiries',
  sales: 'Sales & Enterprise',
  info: 'Business inquiries',
}
