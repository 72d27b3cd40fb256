/** Offers a file that was made here to be saved. */
export function download(content: Blob, fileName: string): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(content);
  link.download = fileName;
  link.click();
  // The browser has its own copy by then.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
}
