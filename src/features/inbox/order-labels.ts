/** The labelled parts of a work order, however its table has been flattened to text. */
import { PHONE_NUMBER } from '#core/text';

/**
 * The labels by what they name, as they're written on the orders of agencies, insurers, strata
 * managers and portals. `other` ones are there to end the value before them.
 */
const LABELS = {
  customer: [
    'invoice to',
    'bill to',
    'billed to',
    'invoice all to',
    'make invoice out to',
    'invoice made out to',
  ],
  address: [
    'site address',
    'property address',
    'job address',
    'work address',
    'risk address',
    'service address',
    'address of property',
    'address',
    'property',
    'site',
    'premises',
    'location',
  ],
  contact: [
    'for access contact',
    'access contact',
    'contact for access',
    'contact on site',
    'site contact',
    'on site contact',
    'tenant name',
    'tenant details',
    'tenant contact',
    'tenants',
    'tenant/s',
    'tenant(s)',
    'tenant',
    'home owner',
    'resident',
    'occupant',
    'insured',
  ],
  /** Whoever lives there, unless it's the business's own form that asks for them. */
  resident: ['customer name', 'client name', 'first name'],
  phone: [
    'tenant phone',
    'tenant mobile',
    'contact number',
    'contact phone',
    'phone number',
    'phone',
    'mobile',
    'tel',
  ],
  due: [
    'due date',
    'date due',
    'quote due',
    'due by',
    'due',
    'complete by',
    'completion date',
    'completion due',
    'required by',
    'attend by',
    'target completion',
    'date required',
    'required date',
  ],
  work: [
    'job summary',
    'job type',
    'job title',
    'title',
    'work type',
    'type of work',
    'work required',
    'work',
    'job',
  ],
  details: [
    'job details',
    'work details',
    'scope of works',
    'scope of work',
    'scope',
    'job description',
    'work description',
    'problem description',
    'fault description',
    'description',
    'details of work',
    'details of works',
    'details',
    'fault',
    'issue',
    'problem',
    'message',
    'instructions',
  ],
  order: [
    'work order number',
    'work order no',
    'work order',
    'purchase order',
    'order number',
    'order no',
    'job number',
    'job no',
    'claim number',
    'claim no',
    'maintenance request',
    'quote request',
    'job id',
    'w/o',
    'our ref',
    'reference',
  ],
  email: ['email address', 'your email', 'e-mail', 'email'],
  other: [
    'postal address',
    'billing address',
    'office address',
    'fax',
    'priority',
    'date of loss',
    'date issued',
    'date',
    'issued',
    'reported',
    'issue date',
    'owner',
    'landlord',
    'agent',
    'access',
    'keys',
    'key',
    'invoices',
    'accounts',
    'photos',
    'status',
  ],
} as const;

/** Too common in sentences ("View the job: https://…") to count inside a line. */
const ONLY_AT_START = new Set(['title', 'work', 'job', 'fault', 'issue', 'problem', 'message']);

export type LabelKind = keyof typeof LABELS;

export interface LabelledValue {
  kind: LabelKind;
  /** The rest of the line, or the next line that says something. */
  value: string;
  /** All up to the next label, line breaks and all. */
  whole: string;
}

/** Written apart, together or with a hyphen: "Site Address", "SiteAddress". */
const KIND_OF = new Map<string, LabelKind>(
  Object.entries(LABELS).flatMap(([kind, labels]) =>
    labels.map((label) => [joined(label), kind as LabelKind] as const),
  ),
);
const ALL_LABELS = Object.values(LABELS)
  .flat()
  .toSorted((a, b) => b.length - a.length);
const ANY_LABEL = patternOf(ALL_LABELS);
const ANY_CLEAR_LABEL = patternOf(ALL_LABELS.filter((label) => !ONLY_AT_START.has(label)));

/**
 * A label inside a line counts only with its colon, or in a cell of its own: prose is full of these
 * words.
 */
const INSIDE = new RegExp(
  `(?<![\\w-])(?:${ANY_CLEAR_LABEL})\\s*[.#]?\\s*:|(?<=\\t)(?:${ANY_LABEL})[ .#]*\\t`,
  'gi',
);
const AT_START = new RegExp(
  `^[•·*-]?\\s*(?<label>${ANY_LABEL})\\s*(?:[.#]*\\s*[:|\\t]|#(?=\\d)|\\s{2,}|$)[\\s:|]*(?<value>.*)$`,
  'i',
);

/**
 * "On site: Jenny Tran, 0491 570 156" is whom to call, also with "Ph: 0491 570 156" below the name; behind
 * "Tenant: Lou Hart" the number would be Lou's. Anything else is the place, or the answer to "Pets on site:".
 */
const WHO_IS_ON_SITE = new RegExp(
  String.raw`\bon[ -]?site(?=\s*:(?!\s*(?:yes|no|none|nil|n/a)\b[^\d\n]{0,60}\n)\s*[^\d\n]{2,60}` +
    String.raw`(?:\n[^\d\n:]{0,20}:?\W{0,3})?${PHONE_NUMBER.source})`,
  'gi',
);

export function labelledValues(written: string): LabelledValue[] {
  const text = written.replace(WHO_IS_ON_SITE, 'Site contact');
  const values: LabelledValue[] = [];
  let open: LabelledValue | null = null;
  for (const line of text.replace(INSIDE, '\n$&').split('\n')) {
    const { label, value = '' } = AT_START.exec(line.trimStart())?.groups ?? {};
    if (label) {
      const kind = KIND_OF.get(joined(label)) ?? 'other';
      open = { kind, value: value.trim(), whole: value.trim() };
      values.push(open);
    } else if (open) {
      open.value ||= line.trim();
      open.whole = open.whole ? `${open.whole}\n${line}` : line.trim();
    }
  }
  return values;
}

function patternOf(labels: readonly string[]): string {
  return labels
    .map((label) => label.replace(/[()]/g, String.raw`\$&`).replaceAll(' ', '[ -]?'))
    .join('|');
}

function joined(label: string): string {
  return label.toLowerCase().replace(/[ -]+/g, '');
}
