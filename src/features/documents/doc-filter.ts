/** Which documents the Quotes tab lists: a type and a state together, or one of the urgent lists. */
import { newestFirst } from '#core/records';
import type { Doc, DocType, Job } from '#core/types';
import { lists } from '#data/lists';
import { approvedNeedingSchedule, quotesNeedingAttention } from '#features/schedule/work-lists';

export type UrgentChip = 'needs-sched' | 'attention';
export type TypeChip = 'all' | DocType;
export type StateChip = 'active' | 'pending' | 'approved' | 'unpaid' | 'finalised';
export type DocChip = UrgentChip | TypeChip | StateChip;

const FIRST_FILTER = {
  docTypeF: 'all' as TypeChip,
  docStateF: 'active' as StateChip,
  /** While set, it overrides both others. */
  docUrgent: null as UrgentChip | null,
};

export const filter = { ...FIRST_FILTER };

/** For the next business. */
export function resetDocFilter(): void {
  Object.assign(filter, FIRST_FILTER);
}

/** The states that say nothing about documents of a type. */
const UNFIT: Record<TypeChip, readonly StateChip[]> = {
  all: [],
  quote: ['unpaid'],
  invoice: ['pending', 'approved'],
};

export function isUnfit(state: StateChip): boolean {
  return UNFIT[filter.docTypeF].includes(state);
}

export function applyChip(chip: DocChip): void {
  if (isUrgent(chip)) {
    filter.docUrgent = chip;
    return;
  }
  filter.docUrgent = null;
  if (isType(chip)) {
    filter.docTypeF = chip;
    if (isUnfit(filter.docStateF)) filter.docStateF = 'active';
  } else {
    filter.docStateF = chip;
  }
}

function isUrgent(chip: DocChip): chip is UrgentChip {
  return chip === 'needs-sched' || chip === 'attention';
}

function isType(chip: DocChip): chip is TypeChip {
  return chip in UNFIT;
}

/** The documents to list. */
export function listedDocs(): Doc[] {
  const { docUrgent } = filter;
  const jobs = new Map(lists.jobs.map((job) => [job.id, job]));
  const docs = docUrgent
    ? urgentDocs(docUrgent)
    : lists.docs.filter((doc) => _docTypeOk(doc) && _docStateOk(doc, jobs));
  return docs.toSorted(newestFirst);
}

export function urgentDocs(chip: UrgentChip): readonly Doc[] {
  return chip === 'attention' ? quotesNeedingAttention() : approvedNeedingSchedule();
}

function _docTypeOk(doc: Doc): boolean {
  return filter.docTypeF === 'all' || filter.docTypeF === doc.type;
}

/** In play is Active, finished or dead is Finalised: every document is found under one of them. */
function _docStateOk(doc: Doc, jobs: ReadonlyMap<string, Job>): boolean {
  const { type, status = 'draft', invoicedId } = doc;
  switch (filter.docStateF) {
    case 'active':
      return status !== 'cancelled' && (type === 'invoice' ? status !== 'paid' : !invoicedId);
    case 'pending':
      return type === 'quote' && ['draft', 'sent'].includes(status);
    case 'approved':
      return type === 'quote' && status === 'approved' && !invoicedId;
    case 'unpaid':
      return type === 'invoice' && status !== 'paid';
    case 'finalised':
      return (
        ['paid', 'cancelled'].includes(status) ||
        (type === 'quote' &&
          (!!invoicedId ||
            (status === 'approved' && jobs.get(doc.jobId ?? '')?.status === 'finalised')))
      );
  }
}
