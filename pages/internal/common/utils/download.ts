import { display_ActionIndicator } from './notices.ts';

/** Offers a file that the page has made. */
export function offerDownload(file: Blob, name: string): void {
  const href = URL.createObjectURL(file);
  Object.assign(document.createElement('a'), { href, download: name }).click();
  // The browser may still be asking where to keep it.
  setTimeout(() => URL.revokeObjectURL(href), 60_000);
}

/** Our windows have no bar that shows a download, so the user is told. */
export function downloadWithNotice(file: Blob, name: string): void {
  offerDownload(file, name);
  display_ActionIndicator(`${name} goes to your downloads`);
}
