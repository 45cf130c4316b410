import type { Doc, Job } from '#core/types';
import type { Message } from '#features/inbox/message-delivery';
import type { Refusal } from '#features/voice-commands/voice-doc-checks';
import type { SlotProposal } from '#features/slots/slot-finder';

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
  /** Writes the change of an existing record that waits for its yes. */
  _voiceActPending: (() => void) | null;
  /** A dictated e-mail whose recipient is to be picked, or confirmed. */
  _voiceEmailPending: DictatedEmail | null;
  _voiceFuzzyPending: AddressedEmail | null;
  _voiceBatch: InvoiceBatch | null;
  /** The invoice that is offered for a job just marked done. */
  _voiceMarkDoneInv: Doc | null;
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
  /** What was named and isn't among them; '' when it is. */
  missed: string;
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

export type DictatedEmail = Pick<Message, 'subject' | 'body'>;

export interface AddressedEmail extends Message {
  /** What the recipient is called. */
  who: string;
}

/** The invoices of a day, none of them stored yet. */
export interface InvoiceBatch {
  drafts: readonly BatchDraft[];
  /** They were asked to be sent, as far as they can be. */
  sendReq: boolean;
}

export interface BatchDraft {
  doc: Doc;
  /** Its job is finished with it. */
  markDone: boolean;
  /** Null when it can go to its customer. */
  refusal: Refusal | null;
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
  };
}
