/** Saves a file that this page has created, as if the user had clicked a download link. */
export function download(content: Blob, fileName: string): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(content);
  link.download = fileName;
  link.click();
  // Free the memory after a minute. By then, the browser has saved the file.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
}
