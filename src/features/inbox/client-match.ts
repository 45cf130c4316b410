/** Whom a work order is for, and whom to ring on site: the same for every way that one comes in. */
import { _digitsOnly } from '#core/text';
import type { Customer } from '#core/types';
import type { WorkOrderPrefill } from '#core/work-order';
import { matchClientInText } from '#features/customers/customer-matching';
import { matchPrefillCustomer } from '#features/customers/prefill-matching';

export function emptyPrefill(): WorkOrderPrefill {
  return {
    from: '',
    customerId: '',
    custEmail: '',
    clientPhone: '',
    clientAddress: '',
    address: '',
    jobType: '',
    phone: '',
    siteContact: '',
    notes: '',
    dueDate: '',
    orderNo: '',
    senderEmail: '',
    sourceEmail: '',
    writer: '',
  };
}

/**
 * Ties an order to the saved customer that it names or comes from, as the form for it will, else to the
 * one that its text belongs to.
 */
export function _applyClientMatch(prefill: WorkOrderPrefill, text: string): WorkOrderPrefill {
  const { customerId, from, senderEmail } = prefill;
  const named = matchPrefillCustomer({ customerId, customerName: from, senderEmail });
  return _applyClientHit(prefill, named ?? matchClientInText(text, senderEmail, from));
}

/**
 * The saved customer beats what was read: orders name the tenant first, and the agency pays. The
 * site stays as the order gives it.
 */
export function _applyClientHit(
  prefill: WorkOrderPrefill,
  customer: Customer | null | undefined,
): WorkOrderPrefill {
  if (!customer) return prefill;
  const { id, name, email, phone, address } = customer;
  prefill.customerId = id;
  prefill.from = name || prefill.from;
  prefill.custEmail = email || prefill.custEmail;
  prefill.senderEmail = email || prefill.senderEmail;
  prefill.clientPhone = phone || prefill.clientPhone;
  prefill.clientAddress = address || prefill.clientAddress;
  return prefill;
}

/** Name and phone as the one text that forms have for whoever is on site. */
export function _siteContactStr(name: string, phone: string): string {
  return joined(name, phone);
}

/** The site contact and the phone for the job on one line, no number twice. */
export function _contactLine(siteContact: string, phone: string): string {
  return joined(siteContact, phone);
}

function joined(who: string, phone: string): string {
  const [name, number] = [who.trim(), phone.trim()];
  if (!name || !number) return name || number;
  return _digitsOnly(name).includes(_digitsOnly(number)) ? name : `${name} — ${number}`;
}
