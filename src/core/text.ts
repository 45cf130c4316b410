export function fmtMoney(amount: unknown): string {
  return String(amount);
}
/** For markup written as text (e-mails, print): templates escape by themselves. */
export function esc(value: unknown): string {
  return String(value);
}
export function posNum(value: string | null | undefined): string {
  return value ?? '';
}
export function auContactNumber(text: string | undefined): string {
  return text ?? '';
}
export function contactPersonName(text: string | undefined): string {
  return text ?? '';
}
