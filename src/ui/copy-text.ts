import { toast } from './message-bar';

/** Puts a text on the clipboard and says so. Fails where neither way of copying works. */
export async function copyText(text: string, done = 'Copied to clipboard ✓'): Promise<void> {
  // Pages that came over a plain connection have no clipboard, but may copy what is selected.
  if (navigator.clipboard) {
    await navigator.clipboard.writeText(text).catch(() => copySelected(text));
  } else {
    copySelected(text);
  }
  toast(done);
}

function copySelected(text: string): void {
  const field = document.createElement('textarea');
  field.value = text;
  document.body.append(field);
  field.select();
  const isCopied = document.execCommand('copy');
  field.remove();
  if (!isCopied) throw new Error('The page may not copy');
}
