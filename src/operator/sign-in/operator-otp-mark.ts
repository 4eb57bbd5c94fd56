// This tab's note that the code was given. It only picks the page to render: the backend keeps its own.

const OPERATOR_OTP_STORAGE_KEY = 'brellix_super_admin_otp_verified'
const OPERATOR_OTP_MAX_AGE_MS = 12 * 60 * 60 * 1000

interface OperatorOtpMark {
  user_id: string
  verified_at: number
}

export function markOperatorOtpVerified(userId: string): void {
  const mark: OperatorOtpMark = { user_id: userId, verified_at: Date.now() }
  try {
    sessionStorage.setItem(OPERATOR_OTP_STORAGE_KEY, JSON.stringify(mark))
  } catch {}
}

export function isOperatorOtpVerified(userId: string): boolean {
  try {
    const mark: OperatorOtpMark | null = JSON.parse(
      sessionStorage.getItem(OPERATOR_OTP_STORAGE_KEY) ?? 'null',
    )
    return mark?.user_id === userId && Date.now() - mark.verified_at <= OPERATOR_OTP_MAX_AGE_MS
  } catch {
    return false
  }
}

export function clearOperatorOtpVerified(): void {
  try {
    sessionStorage.removeItem(OPERATOR_OTP_STORAGE_KEY)
  } catch {}
}
