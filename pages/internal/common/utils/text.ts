const months = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];

/** The short name of a month from 0 to 11; a broken date has none. */
export function getMonthByName(index: number): string {
  return months[index] ?? '';
}

/** Cuts at the end of a word, where there is one, and marks the cut with "...". */
export function truncateMessage(message: string, length: number): string {
  if (message.length <= length) return message;
  const piece = message.slice(0, length);
  const end = piece.lastIndexOf(' ');
  return `${end > 0 ? piece.slice(0, end) : piece}...`;
}

/** Turns web addresses into links. The rest stays as it is, so a text from outside is escaped before or sanitised after. */
export function resolveUrls(text: string): string {
  // An address begins where its run of characters begins: without that a long word would be tried from each letter.
  const addresses = /(?<![a-z\d/:-])(?:https?:\/\/)?[a-z\d/:-]+(?:\.[a-z\d\-+&@#/%?=~_|!:,;]+)+/gi;
  return text.replace(addresses, (address) => {
    const target = /^https?:\/\//i.test(address) ? address : `http://${address}`;
    return `<a href="${target}" target="_blank">${address}</a>`;
  });
}

export function trim(text: string): string {
  return text.trim();
}

export function capitalizeWords(text: string): string {
  return text.replace(/(?<!\S)\S/gu, (letter) => letter.toUpperCase());
}

/** The XML text of a node; without one, the empty text. */
export function xmlToString(node: Node | null | undefined): string {
  return node ? new XMLSerializer().serializeToString(node) : '';
}

export function isValidEmailAddress(text: string): boolean {
  return /^[^\s@()<>[\],;:\\"]+@(?:[\p{L}\d-]+\.)+[\p{L}\d-]{2,}$/u.test(text);
}

/** Whether the text is an address of the public web; "//" is required, the scheme is not. */
export function isValidURL(value: string): boolean {
  const address = /^(?:(?:https?|ftp):)?\/\/(?:[^\s:@/?#]+(?::[^\s@/?#]*)?@)?([^\s:@/?#]+)(?::\d{2,5})?(?:[/?#]\S*)?$/i;
  const host = address.exec(value)?.[1] ?? '';
  const numbers = /^(\d{1,3})\.(\d{1,3})\.(\d{1,3})\.(\d{1,3})$/.exec(host);
  return numbers ? isPublicAddress(numbers.slice(1).map(Number)) : hostName.test(host);
}

const hostName = /^(?:[a-z\d\u00a1-\uffff]+(?:-+[a-z\d\u00a1-\uffff]+)*\.)+[a-z\u00a1-\uffff]{2,}$/i;

function isPublicAddress([first = 0, second = 0, third = 0, last = 0]: number[]): boolean {
  const isPrivate =
    first === 10 ||
    first === 127 ||
    (first === 169 && second === 254) ||
    (first === 192 && second === 168) ||
    (first === 172 && second >= 16 && second <= 31);
  return !isPrivate && first >= 1 && first <= 223 && second <= 255 && third <= 255 && last >= 1 && last <= 254;
}
