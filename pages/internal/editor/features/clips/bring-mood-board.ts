/*
 * Reads the painted objects of all clips into one list, draws colours, pictures and lettering from
 * it, and stacks them from top to bottom in a single generated frame. Pictures are copied to the
 * library before the layout, since only those with a usable address take a place in it.
 */
import { htmlEncode } from '#common/utils/escaping.ts';
import type { Clip } from '#contract/clips.ts';
import type { PaintObject } from '#contract/paint-object.ts';
import { loadAITools } from '../../generating/load-ai-tools.ts';
import type { CompactComponent } from '../../model/compact-form.ts';
import { bringEach } from './bring-each.ts';
import { ClipPictures } from './ClipPictures.ts';
import { paletteOf, picturesOf, specimensOf } from './moods.ts';
import { readClippedPaint } from './read-clips.ts';
import type { ClipsForPage } from './targets.ts';

const width = 704;
const swatch = { perRow: 8, w: 80, h: 96, gap: 9 };
const picture = { perRow: 3, w: 224, h: 150, gap: 16 };
const space = 24;

/** The colours, pictures and lettering of all pages in one frame. */
export async function bringMoodBoard({ editor, page, clips, source, pictures }: ClipsForPage): Promise<Clip[]> {
  const objects: PaintObject[] = [];
  const read = await bringEach(clips, async (clip) => objects.push(...(await readClippedPaint(clip, source))) > 0);
  if (objects.length === 0) return [];
  const found = picturesOf(objects);
  const stored = await pictures.copy(found.flatMap(({ src }) => (ClipPictures.isForeign(src) ? src : [])));
  // What came within a page and could not be stored lies nowhere.
  const shown = found.flatMap(({ src, ...size }) => {
    // A picture that was not stored keeps its own address and the size found on the page.
    const { id: iid = src, ...image } = stored.get(src) ?? { width: size.width, height: size.height };
    return iid.startsWith('data:') ? [] : { iid, oes: { width: image.width || size.width, height: image.height || size.height } };
  });
  // The next free height, shared by the grids and the lettering, so they must be laid out in the
  // order in which they appear.
  let top = 0;
  const grid = (items: readonly object[], { perRow, w, h, gap }: typeof swatch, t: string) => {
    const placed = items.map((item, index) => {
      const [column, row] = [index % perRow, Math.floor(index / perRow)];
      return { t, x: column * (w + gap), y: top + row * (h + gap), w, h, ...item } as CompactComponent;
    });
    // An empty grid takes no room. Ten colours fill two rows, the second at 105, so what follows
    // starts at 225: 105 + 96 + 24.
    if (items.length > 0) top = (placed.at(-1)?.y ?? 0) + h + space;
    return placed;
  };
  const colors = paletteOf(objects).map((selectedColor) => ({ selectedColor, showHexCode: true, fontSize: 11, compPadding: 6 }));
  const c = [...grid(colors, swatch, 'QZ_ColorCode_ID'), ...grid(shown, picture, 'QZ_ImageComp')];
  for (const { family, size, weight, color } of specimensOf(objects)) {
    // Lettering is drawn at 48 at most, while its label still tells the real size.
    const fontSize = Math.min(48, size);
    const isBold = weight >= 600;
    const h = Math.ceil(1.4 * fontSize);
    const text = htmlEncode(`${family} ${size}px${isBold ? ' Bold' : ''}`);
    c.push({ t: 'QZ_Text', x: 0, y: top, w: width, h, text, fontSize, fontType: family, fontColor: color, fw: isBold ? 'bold' : 'normal' });
    top += h + 12;
  }
  const [first] = read;
  // The user's words become the title only if all clips that were read carry the same ones.
  // Otherwise a single clip gives its label.
  const words = read.every((clip) => clip.prompt === first?.prompt) && first?.prompt;
  const title = htmlEncode(words || (read.length === 1 && first?.label) || 'Moodboard');
  const made = await (await loadAITools(editor)).showResults(
    { aitype: 'genmoodboard', data: { generatedui: { title, c }, container: true } },
    page,
  );
  return made.length > 0 ? read : [];
}
