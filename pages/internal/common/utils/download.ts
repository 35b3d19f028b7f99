import { isInApplication, onMessage } from '../shell.ts';
import { display_ActionIndicator } from './notices.ts';

/** Offers a file that the page has made; answers the address that it has for that. */
export function offerDownload(file: Blob, name: string): string {
  const href = URL.createObjectURL(file);
  Object.assign(document.createElement('a'), { href, download: name }).click();
  // The browser may still be asking where to keep it.
  setTimeout(() => URL.revokeObjectURL(href), 60_000);
  return href;
}

/** Our windows have no bar that shows a download, so the user is told when the file is there. Other browsers tell it themselves. */
export function downloadWithNotice(file: Blob, name: string, tell = (name: string) => `${name} goes to your downloads`): void {
  const address = offerDownload(file, name);
  const heard = new AbortController();
  if (!isInApplication) return;
  onMessage(
    'download-finished',
    (ended) => {
      if (ended.address !== address) return;
      heard.abort();
      // The system gives the file another name where that one is taken.
      const isThere = 'path' in ended && tell(ended.path.replace(/^.*[/\\]/, ''));
      display_ActionIndicator(isThere || `${name} could not be saved. Try again`);
    },
    heard.signal,
  );
}
