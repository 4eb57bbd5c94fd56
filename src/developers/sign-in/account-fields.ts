/*
 * Holds the email and password checks that sign-in and registration share.
 */
import * as z from 'zod'

export const emailField = z.string().min(1, 'Email is required').includes('@', 'Invalid email address')
export const passwordField = z.string().min(1, 'Password is required')
