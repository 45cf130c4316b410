import type { Backend } from '../backend';
import type { Query } from '../database/database';
import { textOf } from '../json-body';

export interface Person {
  id: string;
  email: string;
  encrypted_password: string;
  email_confirmed_at: Date | null;
  raw_app_meta_data: Record<string, unknown>;
  created_at: Date;
}

/** Mail reaches no longer ones. */
const LONGEST_ADDRESS = 254;

/** The form in which addresses are kept and compared; none for what can't be one. */
export function plainAddress(email: unknown): string {
  const address = textOf(email).trim().toLowerCase();
  return address.length > LONGEST_ADDRESS ? '' : address;
}

export async function findByAddress(query: Query, email: string): Promise<Person | undefined> {
  return (await query<Person>('select * from auth.users where email = $1', [email]))[0];
}

export async function findPerson(query: Query, id: string): Promise<Person | undefined> {
  return (await query<Person>('select * from auth.users where id = $1', [id]))[0];
}

/** A person as the auth service shows them to the app. */
export function describePerson(person: Person): Record<string, unknown> {
  return {
    id: person.id,
    aud: 'authenticated',
    role: 'authenticated',
    email: person.email,
    email_confirmed_at: person.email_confirmed_at,
    app_metadata: { provider: 'email', providers: ['email'], ...person.raw_app_meta_data },
    user_metadata: {},
    identities: [{ provider: 'email', user_id: person.id, identity_data: { email: person.email } }],
    created_at: person.created_at,
  };
}

/** Whether a new account must first follow the link in its mail. */
export function awaitsConfirmation(backend: Backend, person: Person): boolean {
  return backend.settings.confirmSignUps && person.email_confirmed_at === null;
}
