/** What somebody asked for in one take: found by the fast matcher or by the AI. */
export interface VoiceIntent {
  readonly intent?: VoiceIntentName;
  readonly fields?: VoiceFields | null;
  readonly confidence?: VoiceConfidence;
  /** Something else was asked for in the same breath: this is the first of it. */
  readonly more?: true;
  /** The fast matcher found it: no AI was asked. */
  readonly _fast?: true;
}

/**
 * What can be asked for. The AI hears of each in `voice-rulebook.ts`, and `voice-router.ts` says what
 * it starts.
 */
export const VOICE_INTENTS = [
  'create_job',
  'create_quote',
  'create_invoice',
  'invoice_job',
  'invoice_day',
  'mark_job_done',
  'day_agenda',
  'day_wrap',
  'send_document',
  'log_trip',
  'set_odometer',
  'create_todo',
  'nav_job',
  'omw_job',
  'send_email',
  'record_payment',
  'add_line',
  'reschedule_job',
  'timer_start',
  'timer_stop',
  'timer_check',
  'other',
] as const;

export type VoiceIntentName = (typeof VOICE_INTENTS)[number];

/** How sure the reading of each field is. */
export type VoiceConfidence = { readonly [Field in keyof VoiceFields]?: 'high' | 'low' };

/** Null, or missing, where nothing was said. */
type Said<T> = T | null | undefined;

/**
 * The details that were spoken, as they were said. Each dialogue reads only those that it knows:
 * the router may hand it the fields of another intent.
 */
export interface VoiceFields {
  readonly customerName?: Said<string>;
  readonly jobKeywords?: Said<string>;
  readonly keywords?: Said<string>;
  /** "today", "yesterday", "tomorrow", "latest" or a 'YYYY-MM-DD' day. */
  readonly dayContext?: Said<string>;
  /** 'HH:MM', like all times here. */
  readonly time?: Said<string>;
  readonly ordinal?: Said<string>;
  readonly sendIt?: Said<boolean>;
  readonly markDone?: Said<boolean>;

  readonly docType?: Said<string>;
  readonly docNumber?: Said<string>;
  readonly amount?: Said<number>;
  readonly method?: Said<string>;

  readonly desc?: Said<string>;
  readonly qty?: Said<number>;
  readonly price?: Said<number>;
  readonly target?: Said<string>;

  readonly newDate?: Said<string>;
  readonly newTime?: Said<string>;

  readonly from?: Said<string>;
  readonly to?: Said<string>;
  readonly tripType?: Said<string>;
  readonly isReturn?: Said<boolean>;
  readonly purpose?: Said<string>;
  readonly reading?: Said<number>;

  readonly text?: Said<string>;
  readonly subject?: Said<string>;
  readonly body?: Said<string>;

  readonly address?: Said<string>;
  readonly date?: Said<string>;
  readonly phone?: Said<string>;
  readonly lineItems?: Said<readonly VoiceLine[]>;
  readonly jobType?: Said<string>;
  /** In minutes, or a text with its unit. */
  readonly duration?: Said<number | string>;
  readonly autoSlot?: Said<boolean>;
  readonly windowStart?: Said<string>;
  readonly windowEnd?: Said<string>;
  readonly partOfDay?: Said<string>;
  readonly recurring?: Said<string>;
  readonly notes?: Said<string>;

  readonly description?: Said<string>;
  readonly gstFree?: Said<boolean>;
  readonly visitDate?: Said<string>;
  readonly visitTime?: Said<string>;
  readonly visitAutoSlot?: Said<boolean>;
  readonly visitDuration?: Said<number | string>;
  readonly siteContact?: Said<string>;
}

export interface VoiceLine {
  readonly desc?: Said<string>;
  readonly qty?: Said<number>;
  readonly price?: Said<number>;
  readonly basePrice?: Said<number>;
  readonly markupPct?: Said<number>;
  /** One or two words to say for it. */
  readonly vl?: Said<string>;
}

/** One dialogue of the router's table. It takes the session over and ends in a card. */
export type VoiceDialogue = (
  fields: VoiceFields,
  transcript: string,
  confidence: VoiceConfidence,
) => void | Promise<void>;
