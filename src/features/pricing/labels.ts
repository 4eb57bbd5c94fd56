import type { PricingRule } from '@/services/pricing/pricing-rules'

export const shorten = (text: string, length: number, mark = '...') =>
  text.length > length ? text.slice(0, length) + mark : text

export const namedOptions = (names: readonly string[]) =>
  [...new Set(names)].map((name) => ({ value: name, label: name }))

export function discountText({ rule_type, discount_value }: PricingRule, money: (amount: number) => string) {
  if (rule_type === 'percentage') return `${discount_value}%`
  if (rule_type === 'markup') return `+${discount_value}%`
  return rule_type === 'fixed_price' ? `Set to ${money(discount_value)}` : money(discount_value)
}

export const successToast = (description: string) => ({ title: 'Success', description })
export const errorToast = (description: string) => ({ title: 'Error', description })
