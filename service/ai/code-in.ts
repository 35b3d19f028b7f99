/**
 * What a QR code is to say that the user has asked for: the address that they name, or nothing yet. Undefined where they want none. No model
 * writes it, as one that leads elsewhere is found out too late.
 */
export function codeIn(words: string): string | undefined {
  if (!/\bqr\b/i.test(words)) return undefined;
  const [found = ''] = /https?:\/\/\S+|(?<![@\w.-])[a-z][\w-]*(?:\.[\w-]+)*\.[a-z]{2,}(?:\/\S*)?(?![\w@])/i.exec(words) ?? [];
  const address = found.replace(/[^\w/]+$/, '');
  return address && !/^https?:/i.test(address) ? `https://${address}` : address;
}
