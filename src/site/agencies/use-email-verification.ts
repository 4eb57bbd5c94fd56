/*
 * Keeps the state of one email proof and exposes it with the actions that move it along: send a
 * code, type it, verify it, and start over. Both requests carry the address they were made for,
 * and their answers are compared with the current address before they touch the state. Resetting
 * does not cancel a request under way, so that comparison is what keeps a late answer out.
 */
import { useState } from 'react'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import {
  sendApplicationEmailCode,
  verifyApplicationEmailCode,
} from '@/services/agencies/agency-application-service'
import { REAL_EMAIL_NEEDED } from './application-schema'

const CODE_ERRORS: Record<string, string> = {
  bad_code: 'That code isn’t right. Check it and try again.',
  expired: 'That code has expired. Send a new one.',
  locked: 'Too many attempts. Please request a new code.',
  no_code: 'No code on file for this email. Send one first.',
}

const UNVERIFIED = { codeSent: false, verified: false, code: '', info: '', error: '' }

/** Proves an address with a mailed code. An answer for an address that has since been edited is dropped. */
export function useEmailVerification(currentAddress: () => string) {
  const [state, setState] = useState(UNVERIFIED)
  // Merges into the latest state rather than the one captured at render, so an answer arriving
  // after more typing does not undo it.
  const update = (change: Partial<typeof UNVERIFIED>) => setState((before) => ({ ...before, ...change }))

  const send = useAppMutation({
    mutationFn: (address: string) => sendApplicationEmailCode(address, 'agency'),
    onSuccess({ ok, code, error }, address) {
      if (address !== currentAddress()) return
      if (ok)
        update({ codeSent: true, info: `We sent a 6-digit code to ${address}. Enter it below to verify.` })
      else if (code === 'dummy_email_not_allowed') update({ error: REAL_EMAIL_NEEDED })
      else update({ error: error || 'We couldn’t send the code. Please try again.' })
    },
  })
  const verify = useAppMutation({
    mutationFn: (sent: { address: string; code: string }) =>
      verifyApplicationEmailCode(sent.address, 'agency', sent.code),
    // The empty default lets a missing code go through the lookup, miss, and fall back to the
    // backend's own error text or the general sentence.
    onSuccess({ ok, verified, code = '', error }, { address }) {
      if (address !== currentAddress()) return
      if (ok && verified) update({ verified: true })
      else update({ error: CODE_ERRORS[code] || error || 'We couldn’t verify that code.' })
    },
  })

  return {
    ...state,
    sending: send.isPending,
    verifying: verify.isPending,
    // Clears old messages first so that a previous error does not stand beside the new attempt.
    send() {
      update({ info: '', error: '' })
      send.mutate(currentAddress())
    },
    verify() {
      update({ info: '', error: '' })
      verify.mutate({ address: currentAddress(), code: state.code })
    },
    // Keeps digits only and cuts after stripping, so a pasted '123 456' becomes 123456 instead of
    // losing its last digit to the space.
    typeCode: (text: string) => update({ code: text.replace(/\D/g, '').slice(0, 6), error: '' }),
    reset: () => setState(UNVERIFIED),
    /** The backend no longer accepts the proof: back to the code row. */
    revoke: () => update({ verified: false }),
  }
}
