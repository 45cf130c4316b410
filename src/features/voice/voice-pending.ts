import type { Customer, Doc, Job } from '#core/types';
import type { SlotProposal } from '#features/slots/slot-finder';
import type { VoiceFields } from './voice-intent';

/**
 * What the dialogues leave in the session between two steps. All of it ends with the screen and
 * with the next take: nothing said or tapped later may find it still waiting.
 */
export interface VoicePending {
  /** The record that waits for a yes: new and unsaved, or the stored one to send or to finish. */
  _voicePendingJob: Job | Doc | null;
  /** What to check later, shown once it's saved. */
  _voicePendingChecks: string[] | null;
  _voicePendingMeta: SendDecision | null;
  _voiceToken: ChallengeToken | null;
  /** Misses in the current confirmation. */
  _voiceConfirmTries: number;
  /** The open pick list. */
  _voiceCandidates: PickList | null;
  _voiceSlotCtx: SlotOffer | null;
  /** A change of an existing record that waits for its yes. */
  _voiceActPending: { kind: 'pay' | 'line' | 'resched'; apply: () => void } | null;
  /** An e-mail whose recipient is to be picked, or confirmed. */
  _voiceEmailPending: { f: VoiceFields; body: string } | null;
  _voiceFuzzyPending: { r: EmailRecipient; subj: string; body: string } | null;
  _voiceBatch: InvoiceBatch | null;
  _voiceMarkDoneInv: InvoiceOffer | null;
  /** The commit has handed over to a question that speaks its own line. */
  _voiceSkipSayWord: boolean;
}

export type PendingKind = 'job' | 'doc' | 'send' | 'invjob' | 'jobdone';

export interface SendDecision {
  sendIt?: boolean;
  canSend?: boolean;
  markDone?: boolean;
  jobId?: string | null;
}

export interface ChallengeToken {
  a: string;
  b: string;
  /** In milliseconds; 0 until its clock has started. */
  expiresAt: number;
}

export interface PickList {
  labels: readonly string[];
  /** Goes on with the record at that position. */
  pick: (position: number) => void | Promise<void>;
}

export interface SlotOffer {
  kind: 'job' | 'visit';
  list: readonly SlotProposal[];
  idx: number;
  clashName: string;
  wantedTime: string;
  widened: boolean;
  wantedDayName: string;
}

export interface EmailRecipient {
  to: string;
  who: string;
  /** The name was guessed: it's confirmed first. */
  fuzzy?: boolean;
  job?: Job | null;
  customer?: Customer;
}

export interface InvoiceBatch {
  day: string;
  drafts: { job: Job; doc: Doc; willSend: boolean }[];
  sendReq: boolean;
  skippedNoEmail: number;
  blockedPricing: number;
  gen: number;
}

export interface InvoiceOffer {
  doc: Doc;
  email: string;
  needsPrice?: boolean;
  gen: number;
}

export function nothingPending(): VoicePending {
  return {
    _voicePendingJob: null,
    _voicePendingChecks: null,
    _voicePendingMeta: null,
    _voiceToken: null,
    _voiceConfirmTries: 0,
    _voiceCandidates: null,
    _voiceSlotCtx: null,
    _voiceActPending: null,
    _voiceEmailPending: null,
    _voiceFuzzyPending: null,
    _voiceBatch: null,
    _voiceMarkDoneInv: null,
    _voiceSkipSayWord: false,
  };
}
