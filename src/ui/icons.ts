import type { TemplateResult } from 'lit-html';
import { html } from 'lit-html';

export type IconName =
  | 'cal'
  | 'pin'
  | 'clock'
  | 'money'
  | 'doc'
  | 'car'
  | 'mail'
  | 'phone'
  | 'user'
  | 'users'
  | 'bell'
  | 'wrench'
  | 'card'
  | 'scan'
  | 'home'
  | 'spark'
  | 'recur'
  | 'nav'
  | 'sms'
  | 'clip'
  | 'warn'
  | 'receipt'
  | 'bank'
  | 'mobile'
  | 'map';

const empty = html``;
export const ICO = new Proxy({} as Record<IconName, TemplateResult>, { get: () => empty });
