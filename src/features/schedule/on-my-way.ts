/** What helps on the way to a job: a text to whoever waits there, and directions. */
import { auContactNumber, contactPersonName, streetOf } from '#core/text';
import type { Doc, Job } from '#core/types';
import { BIZ } from '#data/business';
import { customerOf } from '#data/names';
import { find } from '#data/records';
import { editDoc } from '#features/documents/doc-editor';
import { editJob } from '#features/jobs/job-form';
import { asksOdometerFirst } from '#features/travel/odometer';
import { _openExternal, isApplePhone, openTextMessage } from '#platform/outside-links';
import { flashField } from '#ui/flash-field';
import { ICO } from '#ui/icons';
import { toast } from '#ui/message-bar';
import { html, nothing, type Paintable } from '#ui/paint';

export interface Recipient {
  num: string;
  name: string;
}

/** Whom to text about a job or a site visit; null when no Australian number is known. */
export function omwRecipient(record: Job | Doc): Recipient | null {
  const customer = find('custs', record.customerId);
  const num =
    auContactNumber(record.siteContact) || auContactNumber(record.phone || customer?.phone);
  return num ? { num, name: contactPersonName(record.siteContact) || customerOf(record) } : null;
}

export function omwSms(jobId: string): void {
  const job = find('jobs', jobId);
  if (!job) return;
  const recipient = omwRecipient(job);
  if (recipient) _omwSend(recipient, streetOf(job.address));
  else askFor('Add a contact number to text this job', () => editJob(jobId), 'j-phone');
}

export function omwSmsVisit(docId: string): void {
  const visit = find('docs', docId);
  if (!visit) return;
  const recipient = omwRecipient(visit);
  if (recipient) _omwSend(recipient, streetOf(visit.siteAddress));
  else askFor('Add a contact number to text this visit', () => editDoc(docId), 'd-cphone');
}

export function _omwBody({ name }: Recipient, street: string): string {
  const business = (BIZ.name ?? '').trim();
  const sender = business && `, it's ${business}`;
  const place = street && ` to ${street}`;
  return `Hi ${name || 'there'}${sender} - on my way${place} now, see you shortly.`;
}

function _omwSend(recipient: Recipient, street: string): void {
  openTextMessage(recipient.num, _omwBody(recipient, street));
}

export function navJob(jobId: string): void {
  const job = find('jobs', jobId);
  if (!job) return;
  if (job.address) _navTo(job.address);
  else askFor('Add an address to this job to navigate', () => editJob(jobId), 'j-addr');
}

export function navVisit(docId: string): void {
  const visit = find('docs', docId);
  if (!visit) return;
  if (visit.siteAddress) _navTo(visit.siteAddress);
  else askFor('Add a site address to navigate', () => editDoc(docId), 'd-addr');
}

export function navTrip(tripId: string): void {
  const trip = find('kms', tripId);
  _navTo(trip?.toFull || trip?.to || '');
}

function _navTo(address: string): void {
  const link = address && directionsTo(address);
  if (link && !asksOdometerFirst(link)) _openExternal(link);
}

/** The link to the map service that the device has at hand. */
export function directionsTo(address: string): string {
  return isApplePhone()
    ? `https://maps.apple.com/?daddr=${encodeURIComponent(address)}`
    : googleMapsTo(address);
}

/** The button below the details of whatever has a place. */
export function directionsLink(address: string | undefined): Paintable {
  if (!address) return nothing;
  return html`<a class="btn wide" href=${googleMapsTo(address)} target="_blank" rel="noopener">
    ${ICO.nav} Navigate - Google Maps
  </a>`;
}

function googleMapsTo(address: string): string {
  return `https://www.google.com/maps/dir/?api=1&destination=${encodeURIComponent(address)}`;
}

function askFor(message: string, openForm: () => void, fieldId: string): void {
  toast(message);
  openForm();
  flashField(fieldId);
}
