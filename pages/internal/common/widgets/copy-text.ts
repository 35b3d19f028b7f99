import { copyToClipBoard4 } from '../utils/clipboard.ts';
import { notice } from './notice.ts';

/** Copies a text and says so, or that it could not: the system refuses while another window has the focus. */
export const copyText = (text: string, said = 'Copied to clipboard', time?: number, markup?: string): Promise<void> =>
  copyToClipBoard4(text, markup).then(
    () => notice(said, { icon: 'check', time }),
    () => notice('Could not copy to the clipboard'),
  );
