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

export function capitalizeWords(text: string): string {
  return text.replace(/(?<!\S)\S/gu, (letter) => letter.toUpperCase());
}

export function isValidEmailAddress(text: string): boolean {
  return /^[^\s@()<>[\],;:\\"]+@(?:[\p{L}\d-]+\.)+[\p{L}\d-]{2,}$/u.test(text);
}
