/**
 * Checks a password against the required rules and, once all of them hold, grades it by length and
 * special characters.
 */
export interface PasswordCheck {
  valid: boolean
  errors: string[]
  strength: 'weak' | 'medium' | 'strong'
}

/**
 * The u flag makes the first rule count an emoji as one character, and s lets line breaks count
 * too.
 */
const RULES: [RegExp, string][] = [
  [/.{8}/su, 'Password must be at least 8 characters'],
  [/[A-Z]/, 'Password must contain at least one uppercase letter'],
  [/[a-z]/, 'Password must contain at least one lowercase letter'],
  [/[0-9]/, 'Password must contain at least one number'],
]
const SPECIAL = /[!@#$%^&*()_+\-=[\]{};':"\\|,.<>/?]/

export function validatePassword(password: string): PasswordCheck {
  const errors = RULES.filter(([rule]) => !rule.test(password)).map(([, message]) => message)
  if (errors.length > 0) return { valid: false, errors, strength: 'weak' }
  // Abcdefghijklm1 has 14 characters but no special one, so it stays medium.
  const strong = password.length >= 12 && SPECIAL.test(password)
  return { valid: true, errors, strength: strong ? 'strong' : 'medium' }
}
