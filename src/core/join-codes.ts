/** The six digits that the owner reads out and a crew member types to join. */
import { _digitsOnly } from './text';

/** As they're read out: 123 456. */
export function crewFormatCode(code: string | number | null | undefined): string {
  const digits = _digitsOnly(code);
  return digits.length === 6 ? `${digits.slice(0, 3)} ${digits.slice(3)}` : digits;
}

/** The code in what somebody typed or pasted; null when it holds more or fewer digits. */
export function crewParseCode(text: string | null | undefined): string | null {
  const digits = _digitsOnly(text);
  return digits.length === 6 ? digits : null;
}
