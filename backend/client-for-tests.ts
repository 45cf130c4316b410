import type { Backend } from './backend';

/** What a test sends to a running backend, as the app would. */

export interface Session {
  access_token: string;
  refresh_token: string;
  user: { id: string; email: string; app_metadata: Record<string, unknown> };
}

export interface Answer {
  status: number;
  // Tests read many kinds of replies.
  body: ReturnType<typeof JSON.parse>;
  headers: Headers;
}

export async function send(
  backend: Backend,
  path: string,
  {
    method = 'GET',
    body,
    session,
    headers = {},
  }: { method?: string; body?: unknown; session?: Session; headers?: Record<string, string> } = {},
): Promise<Answer> {
  const { key } = backend.settings;
  const response = await fetch(backend.address + path, {
    method,
    headers: {
      'Content-Type': 'application/json',
      apikey: key,
      Authorization: `Bearer ${session?.access_token ?? key}`,
      ...headers,
    },
    body: body === undefined ? undefined : JSON.stringify(body),
  });
  const text = await response.text();
  return {
    status: response.status,
    body: text && response.headers.get('content-type')?.includes('json') ? JSON.parse(text) : text,
    headers: response.headers,
  };
}

export async function signUp(backend: Backend, email: string): Promise<Session> {
  const { body } = await send(backend, '/auth/v1/signup', {
    method: 'POST',
    body: { email, password: 'correct horse' },
  });
  return body;
}

export function refresh(backend: Backend, session: Session): Promise<Answer> {
  return send(backend, '/auth/v1/token?grant_type=refresh_token', {
    method: 'POST',
    body: { refresh_token: session.refresh_token },
  });
}

/** Makes a person a live member of another's business. */
export async function addMember(
  backend: Backend,
  owner: Session,
  member: Session,
  role: 'office' | 'supervisor',
): Promise<void> {
  await backend.database.query(
    `insert into business_members (owner_uid, member_uid, role, status)
     values ($1, $2, $3, 'live')`,
    [owner.user.id, member.user.id, role],
  );
}
