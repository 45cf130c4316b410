import type { Query } from '../database/database';

/** Mail isn't sent from here: it's kept, and can be read at /mail. */
export interface Mail {
  from: string;
  replyTo: string;
  to: string;
  cc: string;
  subject: string;
  html: string;
  /** Mail to a customer: a copy that is forwarded back to the inbox is no new work. */
  outbound: boolean;
  attachments: Attachment[];
}

interface Attachment {
  fileName: string;
  contentType: string;
  base64: string;
}

export type KeptMail = Mail & { id: number; sentAt: string };

const SELECT_MAIL = `
  select id, sent_at as "sentAt", sender as "from", reply_to as "replyTo", recipient as "to",
    cc, subject, html, outbound, attachments
  from mail.messages`;

export async function keepMail(query: Query, mail: Mail): Promise<void> {
  await query(
    `insert into mail.messages
       (sender, reply_to, recipient, cc, subject, html, outbound, attachments)
     values ($1, $2, $3, $4, $5, $6, $7, $8)`,
    [
      mail.from,
      mail.replyTo,
      mail.to,
      mail.cc,
      mail.subject,
      mail.html,
      mail.outbound,
      JSON.stringify(mail.attachments),
    ],
  );
}

/** All mail, newest first. */
export async function allMail(query: Query): Promise<KeptMail[]> {
  return query<KeptMail>(`${SELECT_MAIL} order by id desc`);
}

export async function findMail(query: Query, id: number): Promise<KeptMail | undefined> {
  return (await query<KeptMail>(`${SELECT_MAIL} where id = $1`, [id]))[0];
}
