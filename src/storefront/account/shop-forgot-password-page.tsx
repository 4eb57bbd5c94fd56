/*
 * Asks for the email address to send a reset link to. The shared form does that work, while this
 * page adds the shop's frame, its title and texts, and the way back to the login.
 */
import { Link } from 'react-router'
import { ForgotPasswordForm } from '@/shared/sign-in/forgot-password-form'
import { cn } from '@/ui/cn'
import { TEXT_LINK } from '../frame/shop-styles'
import { useShopTitle } from '../frame/use-shop-title'
import { SignInFrame } from './sign-in-frame'

export default function ShopForgotPasswordPage() {
  useShopTitle('Reset password')
  return (
    <SignInFrame
      title="Reset your password"
      subtitle="Enter the email associated with your account and we'll send you a reset link."
    >
      <ForgotPasswordForm placeholder="you@example.com" />
      <Link to="/login" className={cn(TEXT_LINK, 'mt-6')}>
        Back to sign in
      </Link>
    </SignInFrame>
  )
}
