import { _digitsOnly, _normPhoneDigits } from './text';

/**
 * What can't be right in the details of a person or business. Whatever these refuse was mistyped;
 * what they accept may still be somebody else's.
 */

const ABN_WEIGHTS = [10, 1, 3, 5, 7, 9, 11, 13, 15, 17, 19];

export const CONTACT_CHECKS = {
  abn: {
    says: 'An ABN has 11 digits, and these don’t add up. Check it against your registration.',
    accepts: isABN,
  },
  bsb: { says: 'A BSB has 6 digits.', accepts: (text: string) => _digitsOnly(text).length === 6 },
  account: {
    says: 'An account number has 4 to 10 digits.',
    accepts: (text: string) => /^\d{4,10}$/.test(text.replace(/[\s-]/g, '')),
  },
  phone: { says: 'This phone number has too few or too many digits.', accepts: isPhone },
  email: {
    says: 'An e-mail address looks like name@example.com.',
    // Several in one field are some people's habit, and mail programs copy them with one comma more.
    accepts: (text: string) =>
      text
        .replace(/[,;]\s*$/, '')
        .split(/[,;]/)
        .every(isEmail),
  },
};

export type ContactCheck = keyof typeof CONTACT_CHECKS;

/** The last digits of a number follow from the first, so a mistyped one is found. */
function isABN(text: string): boolean {
  const digits = _digitsOnly(text);
  if (digits.length !== 11) return false;
  const sum = ABN_WEIGHTS.reduce((total, weight, place) => {
    const digit = Number(digits[place]) - (place === 0 ? 1 : 0);
    return total + digit * weight;
  }, 0);
  return sum % 89 === 0;
}

function isEmail(text: string): boolean {
  return /^[^\s@]+@[^\s@]+\.[^\s@]{2,}$/.test(text.trim());
}

/** Australian numbers have their length; one from abroad starts with a plus. */
function isPhone(text: string): boolean {
  const digits = _normPhoneDigits(text);
  if (text.trim().startsWith('+') && !digits.startsWith('0')) {
    return digits.length >= 7 && digits.length <= 15;
  }
  // Two numbers in one field are some people's habit.
  if (digits.length > 15) return true;
  if (digits.startsWith('0')) return digits.length === 10;
  return [6, 7, 8, 10].includes(digits.length);
}
