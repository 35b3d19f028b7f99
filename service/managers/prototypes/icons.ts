import { decodeMarkup } from '#contract/markup.ts';
import { matchArtwork } from '#contract/match-artwork.ts';
import { inTime } from '../../base/in-time.ts';

const place = /(<i\b[^>]*\bdata-icon="([^"]*)"[^>]*>)\s*(?=<\/i>)/g;

/** Draws the icons of generated screens, which say in words what they show. One that no icon fits stays a tile. */
export async function drawIcons(page: string): Promise<string> {
  const names = new Set(inTime(() => Array.from(page.matchAll(place), ([, , name = '']) => name)));
  if (names.size === 0) return page;
  const { readPack } = await import('../../stock/artwork/sources.ts');
  const { entries, pictures } = await readPack('default');
  const draw = async (name: string) => {
    const found = matchArtwork(decodeMarkup(name), entries);
    return [name, (found && (await pictures.get(found.n)?.draw())) ?? ''] as const;
  };
  const drawings = new Map(await Promise.all(Array.from(names, draw)));
  return page.replaceAll(place, (_, tag: string, name: string) => tag + (drawings.get(name) ?? '').replace(/<!--[\s\S]*?-->/g, '').trim());
}
