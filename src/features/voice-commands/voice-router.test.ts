import { expect, test } from 'vitest';
import type { VoiceIntentName } from '#features/voice/voice-intent';
import { _vFastIntent } from './fast-matcher';
import { routeOf } from './voice-router';

test.each<[string, VoiceIntentName | undefined, VoiceIntentName]>([
  // The AI is believed,
  ['quote Mary for a gutter and send it', 'create_quote', 'create_quote'],
  ['invoice the Paddington job', 'invoice_job', 'invoice_job'],
  ['email Mary that the tiles are in', 'send_email', 'send_email'],
  ['take me to the Smith job', 'nav_job', 'nav_job'],
  ['what’s on tomorrow', 'day_agenda', 'day_agenda'],
  ['Add a to-do, order downpipes', 'create_todo', 'create_todo'],
  // unless a plain word says otherwise.
  ['Mark Mary’s invoice as paid', 'send_document', 'record_payment'],
  ['Mary payed, log it', 'create_invoice', 'record_payment'],
  ['Set a reminder for Friday to pay the rego', 'create_todo', 'create_todo'],
  ['add another tap to the Smith job', 'invoice_job', 'add_line'],
  ['add Dave. He wants more work', 'nav_job', 'nav_job'],
  ['book a job and add a line for the tap', 'create_job', 'create_job'],
  ['move the Smith job to Friday', 'create_job', 'reschedule_job'],
  ['push it to Friday', 'create_job', 'create_job'],
  ['email Mary about the invoices', 'send_document', 'send_email'],
  ['email Mary her quote', 'send_email', 'send_document'],
  ['text Mary the quote', 'omw_job', 'send_document'],
  ['let Mary know to leave the gate open', 'create_todo', 'omw_job'],
  ['I’m coming to the Smith place', 'nav_job', 'omw_job'],
  ['I’m on my way, give me directions', 'nav_job', 'omw_job'],
  ['how do I get to Mary’s', 'omw_job', 'nav_job'],
  ['record a drive to Paddington', 'nav_job', 'log_trip'],
  ['log it and navigate to Paddington', 'nav_job', 'nav_job'],
  ['invoice every job from yesterday', 'invoice_job', 'invoice_day'],
  ['what have I got left', 'day_agenda', 'day_wrap'],
  // Nothing understood, and still a plain word.
  ['directions to Mary’s', undefined, 'nav_job'],
])('“%s”, understood as %s, starts %s', (transcript, intent, dialogue) => {
  expect(routeOf({ intent, fields: {} }, transcript)?.intent).toBe(dialogue);
});

test('a move that was taken for a new job keeps where the job goes', () => {
  const fields = { customerName: 'Smith', date: '2026-12-25', time: '14:00' };
  const transcript = 'move the Smith job to Friday at two';
  const route = routeOf({ intent: 'create_job', fields }, transcript);
  expect(route?.fieldsOf?.(fields, transcript)).toMatchObject({
    customerName: 'Smith',
    newDate: '2026-12-25',
    newTime: '14:00',
    time: null,
  });
});

test('without details there is nothing to create, but a day to invoice', () => {
  expect(routeOf({ intent: 'create_job', fields: null }, 'book it')).toBeUndefined();
  expect(routeOf({ intent: 'invoice_job', fields: null }, 'invoice it')).toBeUndefined();
  expect(routeOf({ intent: 'invoice_job', fields: null }, 'bill the lot')?.intent).toBe(
    'invoice_day',
  );
  expect(routeOf({ intent: 'timer_check', fields: null }, 'how long')?.intent).toBe('timer_check');
  expect(routeOf({ intent: 'other', fields: null }, 'sing me a song')).toBeUndefined();
});

test('no plain word overrules what was read on the device', () => {
  const transcript = 'Bill the lot and email them';
  expect(routeOf(_vFastIntent(transcript)!, transcript)?.intent).toBe('invoice_day');
  const message = 'Text the next job that I’m on my way';
  expect(routeOf(_vFastIntent(message)!, message)?.intent).toBe('omw_job');
});
