/** Browsers keep this function from a page that a site without TLS frames, which happens to the embeds of public links. */
crypto.randomUUID ??= () => {
  const bytes = crypto.getRandomValues(new Uint8Array(16));
  bytes.set([(Number(bytes[6]) & 15) | 64], 6);
  bytes.set([(Number(bytes[8]) & 63) | 128], 8);
  const hex = bytes.toHex();
  return `${hex.slice(0, 8)}-${hex.slice(8, 12)}-${hex.slice(12, 16)}-${hex.slice(16, 20)}-${hex.slice(20)}`;
};
