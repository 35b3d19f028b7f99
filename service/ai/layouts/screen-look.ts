import type { ScreenAnswer } from '#contract/ai/screen.ts';
import { type FramePiece, pieceFill, piecesIn, pieceWords } from './frame-lines.ts';
import { barFoot, boxOfPiece } from './insert-piece.ts';

/** What the screens of one application share. */
export interface ScreenLook {
  readonly device: ScreenAnswer['device'];
  readonly menu: readonly string[];
  /** What stands before the menu. */
  readonly brand: string;
  readonly ground?: string | undefined;
  readonly accent?: string | undefined;
  readonly headingFont?: string;
  readonly bodyFont?: string;
  /** The screen is as high as its device, also with little on it. */
  readonly isWhole?: boolean;
  /** The height of the page that it fills. */
  readonly height?: number | undefined;
}

/** The device that a frame looks like, with its width. Nothing where there is none. */
export function deviceOf({ modifyData }: Readonly<Record<string, unknown>>): Device | undefined {
  const width = Number(Object(modifyData).width) || 0;
  return width < narrowest ? undefined : { device: width <= widestPhone ? 'mobile' : 'desktop', viewportWidth: width };
}

interface Device {
  readonly device: ScreenAnswer['device'];
  readonly viewportWidth: number;
}

/** No frame for a screen is narrower. */
const narrowest = 200;

const widestPhone = 600;

/** Read from a screen as it lies on a board, with all that people have changed in it. */
export function screenLookOf(layout: unknown): ScreenLook {
  const pieces = piecesIn(layout);
  const boxes = pieces.map((piece) => boxOfPiece(piece));
  const width = Math.max(0, ...boxes.map(({ right }) => right));
  const device = width <= widestPhone ? 'mobile' : 'desktop';
  const isBar = (piece: FramePiece) => {
    const { y, w, h } = boxOfPiece(piece);
    return !pieceWords(piece) && y <= 0 && h <= barFoot && w >= 0.95 * width;
  };
  const texts = pieces
    .filter((piece) => piece.t === 'QZ_Text' && boxOfPiece(piece).foot <= barFoot)
    .sort((one, other) => boxOfPiece(one).x - boxOfPiece(other).x)
    .map(pieceWords);
  const inBar = pieces.some(isBar) ? texts : [];
  const [brand = '', ...menu] = device === 'mobile' ? ['', ...inBar] : inBar;
  const height = Math.max(0, ...boxes.map(({ foot }) => foot));
  // A coloured head is no ground.
  const covers = (piece: FramePiece) => boxOfPiece(piece).w >= 0.95 * width && boxOfPiece(piece).h >= height / 2;
  const ground = pieces.find((piece) => piece.t === 'QZ_Rectangle2' && covers(piece));
  const button = pieces.find(({ t }) => t === 'QZ_Button2');
  return { device, brand, menu, ground: pieceFill(ground), accent: pieceFill(button) };
}
