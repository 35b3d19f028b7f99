import { plainWords } from '#common/utils/plain-words.ts';
import { matchArtwork } from '#contract/match-artwork.ts';
import { isRecord } from '#contract/plain-data.ts';
import { cover, cropText } from '../../components/pictures/crop.ts';
import { type CompactComponent, type CompactLayout, compactOf } from '../../model/compact-form.ts';

/** A picture of a screen that another one can show too. */
export interface ReferenceImage {
  /** The number, from 1. */
  readonly n: number;
  readonly imageID: string;
  /** What it shows. */
  readonly label: string;
  readonly w: number;
  readonly h: number;
  readonly x: number;
  readonly y: number;
}

const mostImages = 12;
const longestLabel = 120;

/** The pictures of a design, as an object or its JSON text. One that cannot be read has none. */
export function localReferenceImages(referenceDesign: unknown): ReferenceImage[] {
  const found: ReferenceImage[] = [];
  const visit = (value: unknown): void => {
    if (found.length >= mostImages) return;
    if (isRecord(value) && (value.t ?? value.type) === 'QZ_ImageComp') {
      const { w = value.width, h = value.height, x, y, prompt, text } = value;
      const imageID = value.img ?? value.imageID ?? value.iid;
      const label = String(prompt ?? plainWords(String(text ?? ''))).slice(0, longestLabel);
      if (typeof imageID === 'string' && imageID && imageID !== 'placeholder')
        found.push({ n: found.length + 1, imageID, label, w: whole(w), h: whole(h), x: whole(x), y: whole(y) });
    }
    if (typeof value === 'object' && value !== null) for (const item of Object.values(value)) visit(item);
  };
  try {
    visit(typeof referenceDesign === 'string' ? JSON.parse(referenceDesign) : referenceDesign);
    return found;
  } catch {
    return [];
  }
}

const whole = (value: unknown) => Number.parseInt(String(value), 10) || 0;

/** Fills the empty pictures of a new screen with those of the one that it is to look like: the one that fits its words, else the next. */
export function reusePictures(components: readonly CompactComponent[], reference?: CompactLayout): CompactComponent[] {
  const images = localReferenceImages(reference).map((image) => ({ ...image, l: image.label }));
  if (images.length === 0 || !reference) return [...components];
  const left = new Set(images);
  return components.map((component) => {
    if (component.t !== 'QZ_ImageComp' || component.iid) return component;
    const image = matchArtwork(String(component.text ?? ''), images) ?? [...left][0];
    if (!image) return component;
    left.delete(image);
    const size = compactOf(reference).find(({ iid }) => iid === image.imageID)?.oes as { width: number; height: number } | undefined;
    const natural = size?.width && size.height ? size : { width: image.w || component.w, height: image.h || component.h };
    return croppedToBox({ ...component, iid: image.imageID, showAltText: false, oes: natural });
  });
}

/** What hardly lies beyond its box is not cut off, in percent. */
const unseen = 2;

/** Crops a picture whose size is known so that it fills its box. */
export function croppedToBox(component: CompactComponent): CompactComponent {
  const { t, w: width, h: height, cr, oes } = component;
  const natural = oes as { width: number; height: number } | undefined;
  if (t !== 'QZ_ImageComp' || cr || !(natural && natural.width > 0 && natural.height > 0)) return component;
  const crop = cropText(cover(natural, { width, height }), { width, height }).split(',').map(Number);
  return Math.max(...crop) > unseen ? { ...component, cr: crop.map((part) => part.toFixed(2)).join() } : component;
}
