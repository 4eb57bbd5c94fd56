/** Whether a text can be a phone number, as people write them in any country: "0712 345 678", "+44 (0)20 7946 0958". */
export const isPhoneNumber = (text: string) =>
  /^\+?[\d\s().\-/]+$/.test(text.trim()) && /^\d{9,15}$/.test(text.replace(/\D/g, ''))
