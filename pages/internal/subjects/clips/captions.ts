import type { Clip, ClipMetadata } from '#contract/clips.ts';
import { cutText } from '#contract/cut-text.ts';

const longest = 90;

/** The caption of a clip: the words that the user has typed, else its page. */
export function clipCaption(meta: ClipMetadata | undefined): string {
  if (!meta) return '';
  const domain = meta.domain.trim();
  if (meta.caption.trim()) return shortened(meta.caption.trim());
  if (!meta.title.trim()) return domain;
  const title = shortened(meta.title.trim());
  return domain && !title.toLowerCase().includes(domain.toLowerCase()) ? `${title} — ${domain}` : title;
}

/** The title above several clips that arrive together. */
export function clipGridTitle(clips: readonly Pick<Clip, 'host'>[]): string {
  const [first, ...others] = new Set(clips.map(({ host }) => host.trim()));
  return first && others.length === 0 ? `Clips from ${first}` : 'Web clips';
}

/** Ends between two words, unless it is a single one. */
function shortened(text: string): string {
  if (text.length <= longest) return text;
  return `${cutText(text, longest - 2).replace(/\s+\S*$/, '')}…`;
}
