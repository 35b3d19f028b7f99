/*
 * Offers empty picture frames of several proportions, outlines and masks. `frameItem` turns shares
 * of the page into whole lengths when the piece is placed, and the table below supplies the
 * shares.
 */
import { anchoredItem, type ElementDraft, type LibraryPiece } from './builders.ts';

/**
 * Type, width and height are left out because `frameItem` sets them itself.
 */
type Look = Partial<Omit<Extract<ElementDraft, { type: 'image' }>, 'type' | 'w' | 'h'>>;

/** An empty place for a picture. All numbers are shares of the page. */
const frameItem = (key: string, label: string, w: number, h: number, look: Look = {}): LibraryPiece =>
  anchoredItem(key, label, (s) => {
    // Scales the numbers that stand directly in the look: a radius of 0.03 becomes 30 with `s` =
    // 1000. Text values and the nested shadow pass through as they are, so the shadow is given in
    // final lengths. A direct number that is no length, such as an angle, would be scaled too.
    const scaled = Object.entries(look).map(([name, value]) => [name, typeof value === 'number' ? Math.round(s * value) : value]);
    return [{ type: 'image', w: Math.round(s * w), h: Math.round(s * h), ...Object.fromEntries(scaled) }];
  });

export const framePieces: readonly LibraryPiece[] = [
  frameItem('frame-square', 'Square picture', 0.36, 0.36),
  frameItem('frame-wide', 'Wide picture', 0.48, 0.27),
  frameItem('frame-tall', 'Tall picture', 0.3, 0.4),
  frameItem('frame-rounded', 'Rounded picture', 0.42, 0.3, { radius: 0.03 }),
  frameItem('frame-print', 'Print', 0.32, 0.36, {
    stroke: '#ffffff',
    sw: 0.014,
    shadow: { x: 0, y: 4, blur: 18, color: '#0f172a', op: 0.35 },
  }),
  frameItem('frame-outlined', 'Framed picture', 0.36, 0.36, { stroke: '#111111', sw: 0.01 }),
  frameItem('frame-circle', 'Circle', 0.34, 0.34, { mask: 'ellipse' }),
  frameItem('frame-hexagon', 'Hexagon picture', 0.38, 0.33, { mask: 'hexagon' }),
  frameItem('frame-heart', 'Heart picture', 0.34, 0.34, { mask: 'heart' }),
  frameItem('frame-star', 'Star picture', 0.36, 0.36, { mask: 'star' }),
  frameItem('frame-diamond', 'Diamond picture', 0.36, 0.36, { mask: 'diamond' }),
  frameItem('frame-blob', 'Blob picture', 0.38, 0.36, { mask: 'blob' }),
];
