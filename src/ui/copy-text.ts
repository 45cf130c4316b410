import { toast } from './message-bar';

/** Puts a text on the clipboard and says so. */
export async function copyText(text: string): Promise<void> {
  // Pages that came over a plain connection have no clipboard, but may copy what is selected.
  if (navigator.clipboard) await navigator.clipboard.writeText(text);
  else copySelected(text);
  toast('Copied to clipboard ✓');
}

function copySelected(text: string): void {
  const field = document.createElement('textarea');
  field.value = text;
  document.body.append(field);
  field.select();
  document.execCommand('copy');
  field.remove();
}
