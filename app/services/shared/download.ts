/** The browser has taken a file over long before this. */
const ADDRESS_LIFE = 60_000;

/** Names come from stored records: a report's holds the slashes of its dates. */
const safeFileName = (name: string): string => name.replace(/[\\/:*?"<>|\p{Cc}]/gu, '-').replace(/^[.\s]+(?=.*\.)/, '');

/** Has the browser save what lies at an address, as if somebody had clicked a link to it. */
function downloadFile(name: string, address: string): void {
  const link = document.createElement('a');
  link.href = address;
  link.download = safeFileName(name);
  document.body.append(link);
  link.click();
  link.remove();
}

/** Asks where to save the file. A data address of its length would fail without a word. */
export function saveFile(name: string, file: Blob): void {
  const address = URL.createObjectURL(file);
  downloadFile(name, address);
  setTimeout(() => URL.revokeObjectURL(address), ADDRESS_LIFE);
}
