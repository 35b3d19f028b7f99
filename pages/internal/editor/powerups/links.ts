import { htmlEncode } from '#common/utils/escaping.ts';

const rest = String.raw`[^\s<>[\]"']`;
const fullAddress = `https?://${rest}+`;
/** An address without "https://". It begins only where a word does, which also keeps a long word from being tried at each letter. */
const bareDomain = String.raw`(?<![/\w@.-])(?:[a-zA-Z\d]+(?:-+[a-zA-Z\d]+)*\.)+[a-zA-Z]{2,}(?:/${rest}*)?(?!${rest})`;

const addresses = new RegExp(`(${fullAddress}|${bareDomain})`);
/** First what is a link or code already, which stays as it is. */
const inMarkdown = new RegExp(
  String.raw`(\x60[^\x60]*\x60|\[[^[\]]*\]\([^)]*\)|<https?://[^<>\s]*>|"${fullAddress})|${fullAddress}|(?<!\]\(|")${bareDomain}`,
  'g',
);

/** In letters. */
const longestOpen = 10_000;

const targetOf = (address: string) => (/^https?:\/\//.test(address) ? address : `https://${address}`);

/** A plain text as HTML, with links where it names addresses and domains. */
export function autoLinkUrls(text: string | null | undefined): string {
  const link = (address: string) => `<a href="${htmlEncode(targetOf(address))}" target="_blank" rel="noopener">${htmlEncode(address)}</a>`;
  return (text ?? '')
    .split(addresses)
    .map((part, index) => (index % 2 ? link(part) : htmlEncode(part)))
    .join('');
}

/** Turns the addresses and domains in a markdown text into links. */
export function linkInMarkdown(text: string): string {
  // For each "[a](" the end is looked for, which a long text without any would take minutes for.
  const lastEnd = text.lastIndexOf(')');
  if (text.length - lastEnd > longestOpen && text.indexOf('](', lastEnd) >= 0) return text;
  const literal = (address: string) => address.replace(/[\\*_`~]/g, '\\$&');
  return text.replace(inMarkdown, (address, kept) => kept ?? `[${literal(address)}](<${literal(targetOf(address))}>)`);
}
