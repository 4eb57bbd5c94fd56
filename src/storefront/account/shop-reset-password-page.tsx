/*
 * Lets a shopper set a new password, by giving the shared reset flow this shop's frame and login
 * path.
 */
import type { ReactNode } from 'react'
import { ResetPassword } from '@/shared/sign-in/reset-password'
import { useShopTitle } from '../frame/use-shop-title'
import { SignInFrame } from './sign-in-frame'

const TITLE = 'Set a new password'

/**
 * Defined outside the page component: made during a render, it would be a new component type each
 * time, and React would remount the form and lose its input.
 */
const Page = (props: { subtitle: string; children: ReactNode }) => <SignInFrame title={TITLE} {...props} />

export default function ShopResetPasswordPage() {
  useShopTitle(TITLE)
  return <ResetPassword Page={Page} signInPath="/login" />
}
