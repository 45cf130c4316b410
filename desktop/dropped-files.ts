/**
 * Keeps what is dropped on the page from opening in its place. The page may still take it: a file
 * where it asks for one, a text where somebody writes.
 */
export function refuseDrops(): void {
  for (const name of ['dragover', 'drop'] as const) {
    window.addEventListener(name, (event) => {
      if (!takesDrop(event)) event.preventDefault();
    });
  }
}

function takesDrop({ target, dataTransfer }: DragEvent): boolean {
  const field = target instanceof Element && target.closest('input, textarea');
  if (!field) return false;
  const isFile = dataTransfer?.types.includes('Files') ?? false;
  return isFile === field.matches('[type="file"]');
}
