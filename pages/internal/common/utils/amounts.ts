import { userLocale } from '#contract/locale.ts';

/** "12", "1,234". The browser's own way takes up to 50 ms when it is first used, and most numbers do without. */
export const countText = (count: number): string => (count < 1000 ? String(count) : count.toLocaleString(userLocale()));

/** "1 page", "2 pages". */
export const counted = (count: number, noun: string): string => `${countText(count)} ${noun}${count === 1 ? '' : 's'}`;

/** "12 KB", "3.4 MB". */
export const sizeText = (bytes: number): string => (bytes < 1e6 ? `${Math.ceil(bytes / 1e3)} KB` : `${(bytes / 1e6).toFixed(1)} MB`);

/** "1:05". */
export const formatMediaTime = (seconds: number): string =>
  `${Math.floor(seconds / 60)}:${String(Math.floor(seconds % 60)).padStart(2, '0')}`;
