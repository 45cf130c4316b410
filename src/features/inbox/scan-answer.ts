/** Has the AI read a work order, whichever way it came in, and makes a prefill of what it answers. */
import { parseObject } from '#core/text';
import { orderNotes, type WorkOrderAnswer, type WorkOrderPrefill } from '#core/work-order';
import { businessDomainOf } from '#features/customers/customer-matching';
import { _aiProxy, type AiBlock, QUICK_MODEL, textOf } from '#services/ai';
import { _applyClientMatch, _siteContactStr, emptyPrefill } from './client-match';
import { _compactWorkOrderPrefill } from './scan-title';
import { isOfContact, isSamePerson, withoutContact } from './site-contact';

const WO_SCAN_PROMPT = `You are reading a work order or quote request that was sent to an Australian sole-trader tradesperson, so that they can create a job from it. It may be a body-corporate or property-manager work order, a maintenance request or a request to quote.

Return ONLY a JSON object with these keys:
- "customer": the business that will be invoiced: the invoice-to or bill-to party, the managing or real-estate agency, the body corporate or strata manager. NEVER the tenant, resident, occupant or an owner living at the property. If the sending agency is the only business named, use it. null if no business is named.
- "address": the site address where the work is to be done (the affected property), not a PO box or the agency's own postal address.
- "work": a VERY short job title of 2 to 4 words with only the main action and the item, such as "Replace Blinds", "Repair Ceiling" or "Install Hot Water System". Leave out rooms, measurements, materials, access instructions, reasons and secondary work: they belong in "details".
- "tenant": the name of the tenant, resident or occupant, else null. Never put it in "customer".
- "tenant_phone": the phone or mobile of the tenant, resident or occupant, else null.
- "contact": the name of the on-site access contact, if shown and different from the tenant, else null.
- "phone": the best phone or mobile for arranging access, else null.
- "order_no": the work-order, order or reference number, else null. It is important for invoicing.
- "due": any required-by, finish or due date, as plain text, else null.
- "details": the complete job description with all instructions. Keep rooms, measurements, materials, secondary work, access requirements and other specifics. Do not shorten it because "work" is short.
- "is_quote": true for a request to quote or to give pricing, false for a work order or a job to be carried out.

If the document is not a work order or quote request, return {"not_job":true}.
Return ONLY the JSON, no markdown.`;

type WorkOrderReading =
  | { answer: WorkOrderAnswer }
  /** The month's allowance is used up: what to tell the person. */
  | { capped: string };

/** Fails when the service can't be reached, refuses, or answers something else. */
export async function readWorkOrder(source: AiBlock): Promise<WorkOrderReading> {
  const reply = await _aiProxy({
    model: QUICK_MODEL,
    max_tokens: 800,
    messages: [{ role: 'user', content: [source, { type: 'text', text: WO_SCAN_PROMPT }] }],
  });
  if (reply.cap_reached) {
    return {
      capped: reply.message || 'Monthly AI limit reached — you can enter this job manually.',
    };
  }
  const answer = parseObject(/\{[^]*\}/.exec(textOf(reply))?.[0] ?? null);
  if (!answer) throw new Error('Could not read this document');
  return { answer };
}

/** `sourceText` is what else is known of the order, to tell whose it is. */
export function _woPrefillFromAI(
  answer: WorkOrderAnswer,
  sourceText: string,
  senderEmail: string,
): WorkOrderPrefill {
  const said = (key: Exclude<keyof WorkOrderAnswer, 'not_job' | 'is_quote'>) =>
    String(answer[key] ?? '').trim();
  const orderNo = said('order_no');
  const tenant = said('tenant');
  const isFromBusiness = businessDomainOf(senderEmail) !== '';
  // The agency that sends an order pays for it, also where the AI takes its tenant for the customer.
  const customer = isFromBusiness && isSamePerson(tenant, said('customer')) ? '' : said('customer');
  const name = tenant || said('contact');
  // Where no business is named and nobody is on site it's the customer's own number.
  const isOnSite = name || customer || isFromBusiness;
  const contact = { name, phone: said('tenant_phone') || (isOnSite ? said('phone') : '') };
  const prefill = _compactWorkOrderPrefill({
    ...emptyPrefill(),
    from: customer,
    address: said('address'),
    jobType: said('work'),
    phone: said('phone'),
    notes: orderNotes(orderNo, said('details')),
    siteContact: _siteContactStr(contact.name, contact.phone),
    dueDate: said('due'),
    orderNo,
    // The tenant may have passed the agency's order on.
    senderEmail: customer && isOfContact(senderEmail, contact.name) ? '' : senderEmail,
  });
  // The document's own customer counts: the mail around it names others, too.
  const text = customer ? '' : `${sourceText}\n${prefill.notes}`;
  return _applyClientMatch(prefill, withoutContact(text, contact));
}
