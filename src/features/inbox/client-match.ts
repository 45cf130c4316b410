/** Whom a work order is for, and whom to ring on site: the same for every way that one comes in. */
import { _digitsOnly } from '#core/text';
import type { Customer } from '#core/types';
import type { WorkOrderPrefill } from '#core/work-order';
import { lists } from '#data/lists';
import { _clientNameCore, matchClientInText } from '#features/customers/customer-matching';

const SHORTEST_NAME = 4;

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
  };
}

/** Ties an order to the saved customer that its text belongs to, if there is one. */
export function _applyClientMatch(prefill: WorkOrderPrefill, text: string): WorkOrderPrefill {
  return _applyClientHit(prefill, matchClientInText(text, prefill.senderEmail));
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

/** The saved customer whose name shares the most with a name that may be shorter or longer. */
export function _clientByNameLoose(name: string): Customer | null {
  const core = _clientNameCore(name);
  let best: Customer | null = null;
  let most = SHORTEST_NAME - 1;
  for (const customer of lists.custs) {
    const shared = overlap(core, _clientNameCore(customer.name));
    if (shared > most) {
      best = customer;
      most = shared;
    }
  }
  return best;
}

function overlap(one: string, other: string): number {
  const shorter = Math.min(one.length, other.length);
  if (shorter < SHORTEST_NAME) return 0;
  // Whole words only: "Ross" is nobody in "Across the Bay Strata".
  const holds = ` ${one} `.includes(` ${other} `) || ` ${other} `.includes(` ${one} `);
  return holds ? shorter : 0;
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
