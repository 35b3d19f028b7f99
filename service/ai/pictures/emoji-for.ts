import { assetPath } from '#contract/artwork.ts';
import { matchArtwork } from '#contract/match-artwork.ts';
import { readPack } from '../../stock/artwork/sources.ts';

/** The path of the emoji that shows a thing; empty where none does. */
export async function emojiFor(thing: string): Promise<string> {
  const found = matchArtwork(thing, (await readPack('emoji')).entries);
  return found ? assetPath('illustrations', 'emoji', found.n) : '';
}

/** Matches a text of one or a few emoji, and nothing else. */
export const isEmoji =
  /^(?:\p{Extended_Pictographic}|\p{Emoji_Modifier}|\p{Regional_Indicator}|[\u200d\ufe0f\u20e3]|[0-9#*](?=\ufe0f?\u20e3))+$/u;
