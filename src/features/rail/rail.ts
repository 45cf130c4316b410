import { notBuilt } from '#core/not-built';
import type { Doc, Job } from '#core/types';

/** A linked property manager. */
export interface RailConnection {
  id: string;
  name?: string;
}

export function railInit(): void {
  notBuilt('railInit');
}

export function railPull(): void {
  notBuilt('railPull');
}

export function railSyncStatuses(): void {
  notBuilt('railSyncStatuses');
}

export function railCreds(): RailConnection | null {
  notBuilt('railCreds');
  return null;
}

export function railJobForDoc(doc: Doc): Job | null {
  notBuilt('railJobForDoc');
  void doc;
  return null;
}

export async function railSendInvoice(doc: Doc, job: Job, pdf?: Uint8Array): Promise<boolean> {
  notBuilt('railSendInvoice');
  void [doc, job, pdf];
  return false;
}

export async function railSendQuote(doc: Doc, job: Job): Promise<boolean> {
  notBuilt('railSendQuote');
  void [doc, job];
  return false;
}

export function railRenderBanner(): void {
  notBuilt('railRenderBanner');
}
