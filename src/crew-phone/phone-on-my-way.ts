/** On the way to a job: directions, and a text to whoever waits there, which tells the owner as well. */
import { auContactNumber, contactPersonName, streetOf } from '#core/text';
import { directionsTo } from '#features/schedule/on-my-way';
import { _openExternal, openTextMessage } from '#platform/outside-links';
import { toast } from '#ui/message-bar';
import { empSetState } from './phone-job-state';
import { empJobById, empMe, type PhoneJob } from './phone-store';

/** '' when neither text holds an Australian number: no button is better than a wrong number. */
export function empContactNumber({ siteContact, phone }: PhoneJob): string {
  return auContactNumber(siteContact) || auContactNumber(phone);
}

function _empOmwBody({ siteContact, address }: PhoneJob): string {
  const { name, boss } = empMe();
  const person = contactPersonName(siteContact);
  const greeting = `Hi${person && ` ${person}`}, it's ${name || 'the crew'}${boss && ` from ${boss}`}`;
  return `${greeting} — on my way to ${streetOf(address) || 'you'} now.`;
}

export function empOmwSms(jobId: string): void {
  const job = empJobById(jobId);
  if (!job) return;
  const number = empContactNumber(job);
  if (!number) {
    toast('No number on this job — ask your boss to add one');
    return;
  }
  openTextMessage(number, _empOmwBody(job));
  // The messaging app opens first.
  setTimeout(() => empTextedOnWay(jobId));
}

function empTextedOnWay(jobId: string): void {
  if (empJobById(jobId)?.empState === '') void empSetState(jobId, 'onway');
}

export function empNavTo(address: string): void {
  _openExternal(directionsTo(address));
}
