/*
 * Validates the login form and carries out the sign-in, sign-up and sign-out of a shopper. After
 * either way in, the profile is fetched or created, so that it usually exists before the account
 * page asks for it. Signing out also drops the answers kept from the checkout.
 */
import * as z from 'zod'
import { backendClient } from '@/foundation/backend/backend-client'
import { emailAddress } from '@/shared/forms/schemas'
import { forgetAnswers } from '../checkout/kept-answers'
import { shopperProfileService } from './shopper-profile-service'

/** The backend's minimum. */
const MIN_PASSWORD_LENGTH = 8

/**
 * The name is trimmed before the check, so spaces alone don't pass. The minimum length applies
 * only to sign-up: a shorter password still reaches the backend at sign-in.
 */
export const signInSchema = z
  .object({
    isSignUp: z.boolean(),
    fullName: z.string().trim(),
    phone: z.string().trim(),
    email: emailAddress('Please enter a valid email address'),
    password: z.string().min(1, 'Please enter your password'),
  })
  .refine(({ isSignUp, fullName }) => !isSignUp || fullName !== '', {
    path: ['fullName'],
    message: 'Please enter your full name',
  })
  .refine(({ isSignUp, password }) => !isSignUp || password.length >= MIN_PASSWORD_LENGTH, {
    path: ['password'],
    message: `Password must be at least ${MIN_PASSWORD_LENGTH} characters`,
  })

export async function signInShopper(values: z.output<typeof signInSchema>): Promise<void> {
  const { isSignUp, email, password, fullName, phone } = values
  const data = { full_name: fullName, phone: phone || null }
  // The client returns an error instead of throwing it, so it is thrown below for the mutation to
  // fail.
  const { error } = await (isSignUp
    ? backendClient.auth.signUp({ email, password, options: { data } })
    : backendClient.auth.signInWithPassword({ email, password }))
  if (error) throw error
  // The sign-in stands either way: the next request that needs the profile creates it.
  await shopperProfileService.getOrCreateCustomerProfile().catch(() => undefined)
}

/** Ends this device's session, also when the backend is out of reach. */
export async function signOutShopper(): Promise<void> {
  // The `local` scope leaves the shopper's sessions on other devices running.
  const { error } = await backendClient.auth.signOut({ scope: 'local' })
  if (error) await backendClient.forgetSession()
  forgetAnswers()
}
