/** A download has begun by then. */
const DOWNLOAD_MS = 60_000;

/** Saves a file that the app made, under its name. */
export function download(file: File): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(file);
  link.download = file.name;
  link.click();
  setTimeout(() => URL.revokeObjectURL(link.href), DOWNLOAD_MS);
}
