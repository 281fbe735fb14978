/** Has the browser save what lies at an address, as if somebody had clicked a link to it. */
export function downloadFile(name: string, address: string): void {
  const link = document.createElement('a');
  link.href = address;
  link.download = name;
  document.body.append(link);
  link.click();
  link.remove();
}
