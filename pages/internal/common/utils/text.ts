import { cutText } from '#contract/cut-text.ts';

const months = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];

/** The short name of a month from 0 to 11; a broken date has none. */
export function getMonthByName(index: number): string {
  return months[index] ?? '';
}

/** Cuts at the end of a word, where there is one, and marks the cut with "...". */
export function truncateMessage(message: string, length: number): string {
  if (message.length <= length) return message;
  const piece = cutText(message, length);
  const end = piece.lastIndexOf(' ');
  return `${end > 0 ? piece.slice(0, end) : piece}...`;
}

/** The words of a comment, or the name of a page, that alerts, questions and the activity quote. */
export const quotedWords = (message?: string | null): string => truncateMessage(message ?? '', 80);

/** Turns web addresses into links. `encode` makes markup of all that is text; without it, a text from outside is escaped before or sanitised after. */
export function resolveUrls(text: string, encode = (piece: string): string => piece): string {
  // An address begins where its run of characters begins: without that a long word would be tried from each letter.
  const addresses = /(?<![a-z\d/:-])((?:https?:\/\/)?[a-z\d/:-]+(?:\.[a-z\d\-+&@#/%?=~_|!:,;]+)+)/i;
  const link = (address: string) => {
    const target = /^https?:\/\//i.test(address) ? address : `http://${address}`;
    return `<a href="${encode(target)}" target="_blank">${encode(address)}</a>`;
  };
  const pieces = text.split(addresses);
  return pieces.map((piece, index) => (index % 2 ? link(piece) : encode(piece))).join('');
}

export function capitalizeWords(text: string): string {
  return text.replace(/(?<!\S)\S/gu, (letter) => letter.toUpperCase());
}

export function isValidEmailAddress(text: string): boolean {
  return /^[^\s@()<>[\],;:\\"]+@(?:[\p{L}\d-]+\.)+[\p{L}\d-]{2,}$/u.test(text);
}
