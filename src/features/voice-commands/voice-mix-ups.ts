import { todayStr } from '#core/days';
import { saysToSend } from '#features/voice/voice-answers';
import type { VoiceFields, VoiceIntentName } from '#features/voice/voice-intent';
import { _voiceDayResolve } from './voice-times';

/**
 * What the AI confuses: requests that all name a job or a document. Plain words settle these, and
 * nothing else overrules the AI. A row whose words also occur where the AI was right does more harm
 * than good: the tests hold such requests.
 */

interface MixUp {
  /** By the AI. */
  readonly said: VoiceIntentName;
  readonly meant: VoiceIntentName;
  readonly when: (transcript: string, fields: VoiceFields) => boolean;
  /** The fields, as the request that was meant reads them. */
  readonly fieldsOf?: (fields: VoiceFields, transcript: string) => VoiceFields;
}

/** The first row that fits decides. */
const MIX_UPS: readonly MixUp[] = [
  { said: 'send_document', meant: 'record_payment', when: saysToMarkPaid },
  {
    said: 'send_document',
    meant: 'send_email',
    when: (transcript, { docType, docNumber, dayContext }) =>
      EMAIL.test(transcript) && !namesDocument(transcript) && !(docType || docNumber || dayContext),
  },
  {
    said: 'send_email',
    meant: 'send_document',
    // Where words were dictated they're what goes out, whatever they speak of.
    when: (transcript, { body }) => !body && namesDocument(transcript),
  },
  {
    said: 'omw_job',
    meant: 'send_document',
    when: (transcript) => namesDocument(transcript) && !ARRIVAL.test(transcript),
  },
  { said: 'invoice_job', meant: 'add_line', when: (transcript) => ADD_TO.test(transcript) },
  {
    said: 'invoice_job',
    meant: 'invoice_day',
    // "Invoice the Paddington job with all the extras" is about one.
    when: (transcript, { customerName, jobKeywords }) =>
      ALL.test(transcript) && !customerName && !jobKeywords,
    fieldsOf: batchFields,
  },
  {
    said: 'create_job',
    meant: 'reschedule_job',
    when: (transcript) => MOVE_JOB.test(transcript),
    fieldsOf: moveFields,
  },
  {
    said: 'omw_job',
    meant: 'nav_job',
    when: (transcript) => DIRECTIONS.test(transcript) && !TELL.test(transcript),
  },
  { said: 'nav_job', meant: 'omw_job', when: (transcript) => ON_MY_WAY.test(transcript) },
  {
    said: 'nav_job',
    meant: 'log_trip',
    when: (transcript) => LOG.test(transcript) && !DIRECTIONS.test(transcript),
  },
  {
    said: 'day_agenda',
    meant: 'day_wrap',
    // Of a day to come everything is left.
    when: (transcript, fields) =>
      LEFT.test(transcript) && !WHATS_ON.test(transcript) && !isAhead(fields),
  },
];

/** Not "he still hasn't been paid" */
const PAID =
  /(?<!\b(?:not|never|(?:has|have|had|is|was)n['’]?t)\s+(?:(?:been|yet|even|actually|bloody)\s+)*)\b(?:paid|payed|payment|settled|cleared)\b/i;
const MARK = /\b(?:mark|record|log|set|as\s+paid)\b/i;
/** "Send Mark his invoice, he wants it paid by Friday" */
const SEND = /\b(?:(?:re-?)?send|forward|flick|shoot|e-?mail)\b/i;
const EMAIL = /\be-?mails?\b/i;
/** "Email it to her again" is about a document, too. */
const DOCUMENT =
  /\b(?:quotes?|quotation|estimate|invoices?|documents?|receipts?|statements?|paperwork|(?:the|his|her|their)\s+bills?|e-?mail\s+(?:it|that))\b/i;
/** Where somebody dictates: "email Mary that", "text Dave I'll", "let her know". */
const DICTATED =
  /(\b(?:e-?mail|text|message|send|let|tell)\s+\S+.*?)\b(?:about|that(?!\s+(?:quote|invoice))|know|i|we)\b.*/i;
/** A visit is called a quote, too: "tell the quote at Paddington I'm running late". */
const ARRIVAL = /\b(?:way|coming|late|away|minutes|there)\b/i;
/** Before anything is invoiced: not "add it up and send the bill to Mary". */
const ADD_TO = /^(?:(?!\b(?:invoice|bill)\b).)*(?<=\badd\b.+)\b(?:to|onto|on)\b/i;
/** What is invoiced, and not "invoice the last one, all done". */
const ALL = /\b(?:invoices?|bill)\s+(?:(?:for|them|up)\s+)*(?:every|everything|the\s+lot|all)\b/i;
/** Begins with moving, and it's the job that is moved: not "change the tap at Mary's, a small job". */
const MOVE_JOB =
  /^\W*(?:(?:hey|okay|ok|oi|yeah|right|kestravon|please|mate|can|could|we|you|i|need|want|have|to)\W+)*(?:re-?schedule|move|push|shift|bump|change)(?:\s+(?!(?:an?|some|at|for|in|of|on)\b)[\w:'’]+){0,5}?\s+(?:job|visit|appointment|booking)\b/i;
const DIRECTIONS = /\b(?:directions?|navigate|nav|take\s+me|get\s+me\s+to|how\s+do\s+i\s+get)\b/i;
const TELL = /\b(?:tell|let|text|message|msg|sms|heads?\s?up|my\s+way|coming)\b/i;
const ON_MY_WAY =
  /\b(?:on\s+my\s+way(?!\s+(?:home|back))|omw|i(?:\s?a?|['’])m\s+(?:coming|on\s+the\s+way))\b/i;
/** Not "the log cabin" */
const LOG = /(?<!\b(?:the|a)\s)\b(?:log|record)\b|\blog\s?book\b/i;
const LEFT = /\b(?:left|done|finished|wrapped)\b/i;
/** "I'm done here, what's next" */
const WHATS_ON = /\b(?:next|else|(?:what['’]?s|got|have)\s+on)\b/i;

/** What was really asked for: the AI's own answer, but for the rows above. */
export function meantBy(
  said: VoiceIntentName | undefined,
  fields: VoiceFields,
  transcript: string,
): { readonly intent: VoiceIntentName | undefined; readonly fields: VoiceFields } {
  const mixUp = MIX_UPS.find((row) => row.said === said && row.when(transcript, fields));
  if (!mixUp) return { intent: said, fields };
  return { intent: mixUp.meant, fields: mixUp.fieldsOf?.(fields, transcript) ?? fields };
}

function saysToMarkPaid(transcript: string): boolean {
  return PAID.test(transcript) && MARK.test(transcript) && !SEND.test(transcript);
}

/** As what is to be sent: "email Mary that the invoice was wrong" is a message. */
function namesDocument(transcript: string): boolean {
  return DOCUMENT.test(transcript.replace(DICTATED, '$1'));
}

function isAhead({ dayContext }: VoiceFields): boolean {
  return (_voiceDayResolve(dayContext) ?? '') > todayStr();
}

/** "Move the job to Friday" that was taken for a new one: its day and time are where the job goes. */
function moveFields(fields: VoiceFields): VoiceFields {
  const { newDate, newTime, date, time, jobType, jobKeywords } = fields;
  if (newDate || newTime || !(date || jobType)) return fields;
  return {
    ...fields,
    newDate: date,
    newTime: time,
    time: null,
    jobKeywords: jobKeywords ?? jobType,
  };
}

/** "Invoice every job and send them" that was taken for one job. */
function batchFields({ dayContext, sendIt }: VoiceFields, transcript: string): VoiceFields {
  return {
    dayContext: /\byesterday\b/i.test(transcript) ? 'yesterday' : dayContext || 'today',
    sendIt: saysToSend(transcript) ?? sendIt,
  };
}
