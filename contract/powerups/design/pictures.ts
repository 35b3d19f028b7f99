import { type DesignDocument, type DesignPage, pageOf } from './document.ts';
import { cleanEl, type DesignElement, type ElementOf } from './elements.ts';
import { rounded } from './fields.ts';
import { guid } from './ids.ts';
import { chosenElements } from './layers.ts';

/** What says which part of a picture shows, and its box where that was cut; a field that is left out stays. */
export type Crop = { readonly [Name in 'nw' | 'nh' | 'zoom' | 'ox' | 'oy' | 'x' | 'y' | 'w' | 'h']?: number };

export interface DesignPicture {
  /** The address. */
  readonly src: string;
  readonly nw: number;
  readonly nh: number;
}

export const pictureChanges = {
  /** A new picture about a place, or where it hides no words. It may take so much of the sides of the page. Answers its id. */
  addImage(
    document: DesignDocument,
    { src, nw, nh, at, fit = 0.5 }: DesignPicture & { at?: { readonly x: number; readonly y: number } | undefined; fit?: number },
  ): string | undefined {
    const page = pageOf(document);
    if (!page || !(nw > 0) || !(nh > 0)) return undefined;
    const scale = Math.min((page.w * fit) / nw, (page.h * fit) / nh, 1e9);
    const [w, h] = [Math.max(16, Math.round(nw * scale)), Math.max(16, Math.round(nh * scale))];
    const { x, y } = at ?? { x: page.w / 2, y: besideWords(page, w, h) };
    const picture = cleanEl({ id: guid(), type: 'image', src, nw, nh, x: rounded(x - w / 2), y: rounded(y - h / 2), w, h });
    if (picture) page.els.push(picture);
    return picture?.id;
  },

  /** Puts a picture into the place of others, or into empty slots. It then shows as a whole, as far as the box lets it. */
  setPicture(document: DesignDocument, { ids, ...picture }: DesignPicture & { ids: readonly string[] }): void {
    changePictures(document, ids, (element) => ({ ...without(element), ...picture, prompt: undefined }));
  },

  /** Puts pictures that were drawn into slots that are still empty, on whichever pages these are. */
  fillSlots(document: DesignDocument, { pictures }: { pictures: readonly (DesignPicture & { id: string })[] }): void {
    const drawn = new Map(pictures.map(({ id, src, nw, nh }) => [id, { src, nw, nh }]));
    const isEmpty = (element: DesignElement) => element.type === 'image' && !element.src && !element.lock && drawn.has(element.id);
    const filled = (element: DesignElement) =>
      (isEmpty(element) && cleanEl({ ...element, ...drawn.get(element.id), prompt: undefined })) || element;
    for (const page of document.pages) page.els = page.els.map(filled);
  },

  /** Another form of the same picture, unless somebody has chosen a different one meanwhile. */
  exchangePicture(document: DesignDocument, { id, from, src }: { id: string; from: string; src: string }): void {
    const exchanged = (element: DesignElement) =>
      (element.type === 'image' && element.id === id && element.src === from && !element.lock && cleanEl({ ...element, src })) || element;
    for (const page of document.pages) page.els = page.els.map(exchanged);
  },

  /** Leaves an empty slot. */
  clearPicture(document: DesignDocument, { ids }: { ids: readonly string[] }): void {
    changePictures(document, ids, (element) => ({ ...without(element), src: undefined, nw: undefined, nh: undefined }));
  },

  /** Which part of a picture its box shows. The size of the picture itself comes along, as only a window knows it. */
  crop(document: DesignDocument, { id, ...part }: { id: string } & Crop): void {
    changePictures(document, [id], (element) => ({ ...element, ...part }));
  },

  resetCrop(document: DesignDocument, { ids }: { ids: readonly string[] }): void {
    changePictures(document, ids, without);
  },
};

const without = ({ zoom, ox, oy, ...whole }: ElementOf<'image'>) => whole;

function changePictures(document: DesignDocument, ids: readonly string[], change: (picture: ElementOf<'image'>) => object): void {
  const page = pageOf(document);
  const chosen = new Set(chosenElements(page?.els ?? [], ids));
  const changed = (element: DesignElement) =>
    (element.type === 'image' && !element.lock && chosen.has(element) && cleanEl(change(element))) || element;
  if (page) page.els = page.els.map(changed);
}

/** The height at which a picture stands: in the middle of the page, or of the room above or below the texts that stand there. */
function besideWords({ els, w: width, h: height }: DesignPage, w: number, h: number): number {
  const isHidden = (text: DesignElement) =>
    Math.abs(text.x + text.w / 2 - width / 2) < (text.w + w) / 2 && Math.abs(text.y + text.h / 2 - height / 2) < (text.h + h) / 2;
  const hidden = els.filter((element) => element.type === 'text' && !element.hidden && isHidden(element));
  if (hidden.length === 0) return height / 2;
  const above = Math.min(...hidden.map(({ y }) => y));
  const below = height - Math.max(...hidden.map(({ y, h }) => y + h));
  if (Math.max(above, below) < h) return height / 2;
  return above >= below ? above / 2 : height - below / 2;
}
