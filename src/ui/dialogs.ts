/** Questions and notices that wait for an answer, over everything else. Text only, never markup. */

export interface AskOptions {
  yes?: string;
  no?: string;
  /** The yes deletes or discards something. */
  danger?: boolean;
}

export async function ask(text: string, options: AskOptions = {}): Promise<boolean> {
  void [text, options];
  return false;
}

export async function tell(text: string): Promise<void> {
  void text;
}
