import type { Box, Point } from '#common/utils/geometry.ts';
import { rounded } from '#contract/powerups/design/fields.ts';
import {
  cleanEl,
  type DesignElement,
  type DesignPage,
  type ElementOf,
  mixHex,
  routeConnectors,
  textColorFor,
} from '#contract/powerups/design.ts';
import { boxAround, middleOf } from '#stage/boxes.ts';
import { render } from '../drawing/page.ts';
import { fitTextHeights, textHeight, textWidth } from '../drawing/text/layout.ts';
import { boxOfElement } from '../free-point.ts';
import { backdropOf, leastContrast, neededContrast } from '../themes/reading.ts';
import type { ElementDraft, LibraryPiece } from './builders.ts';
import { libraryItem } from './catalogue.ts';

/** The elements of a piece for this page, about a point of it; none for a key that no piece has. What fills a page lies where it was made for. @public */
export function libraryEls(key: string, page: DesignPage, at: Readonly<Point>): DesignElement[] {
  const piece = libraryItem(key);
  return piece ? pieceElements(piece, page, at) : [];
}

export function pieceElements(piece: LibraryPiece, page: DesignPage, at: Readonly<Point>): DesignElement[] {
  const drafts = piece.els(page);
  const els = drafts.flatMap((draft) => cleanEl(isColorless(draft) ? { ...draft, color: textColorFor(page) } : draft) ?? []);
  fitTextHeights({ els });
  if (!piece.local && !piece.fills) follow(els, drafts);
  routeConnectors({ els });
  if (!piece.fills) moveTo(els, at);
  return piece.fills === 'page' || piece.colored ? els : suited(els, page);
}

/** Pieces are made for a white page. On another their letters, icons and lines are read as well as there. */
function suited(els: readonly DesignElement[], page: DesignPage): DesignElement[] {
  const [here, onWhite] = [
    { bg: page.bg, els: [...page.els, ...els] },
    { bg: '#ffffff', els },
  ];
  return els.map((element, index) => {
    if (element.type !== 'text' && element.type !== 'icon' && element.type !== 'line' && element.type !== 'chart') return element;
    const [grounds, before] = [backdropOf(here, page.els.length + index), backdropOf(onWhite, index)];
    if (!grounds || !before || grounds.join() === before.join()) return element;
    const need = Math.min(neededContrast(element), leastContrast(element.color, before));
    const color = towardsContrast(element.color, grounds, need);
    const marks = element.type === 'text' && element.accent && { accent: towardsContrast(element.accent, grounds, need) };
    return { ...element, color, ...marks };
  });
}

/** The colour made as much darker or brighter as the contrast needs. */
function towardsContrast(color: string, grounds: readonly string[], need: number): string {
  const [end = color] = ['#111111', '#ffffff'].toSorted((one, other) => leastContrast(other, grounds) - leastContrast(one, grounds));
  const steps = [0, 0.25, 0.5, 0.75].map((share) => (share ? mixHex(color, end, share) : color));
  return steps.find((each) => leastContrast(each, grounds) >= need) ?? end;
}

const isColorless = (draft: ElementDraft) => draft.type === 'text' && !draft.color;

/** Puts all others against the first one. */
function follow([lead, ...followers]: readonly DesignElement[], [, ...hints]: readonly ElementDraft[]): void {
  for (const [index, element] of followers.entries()) {
    if (!lead) return;
    const { _dx = (lead.w - element.w) / 2, _cy = lead.h / 2 } = hints[index] ?? {};
    Object.assign(element, { x: rounded(lead.x + _dx), y: rounded(lead.y + _cy - element.h / 2) });
  }
}

export const boxAroundElements = (els: readonly DesignElement[]): Box => boxAround(els.map(boxOfElement));

function moveTo(els: readonly DesignElement[], { x, y }: Readonly<Point>): void {
  const middle = middleOf(boxAroundElements(els));
  for (const element of els) Object.assign(element, { x: rounded(element.x + x - middle.x), y: rounded(element.y + y - middle.y) });
}

const tilePage: DesignPage = { id: 'tile', w: 400, h: 300, bg: 'none', els: [] };
/** The space around a piece on its tile. */
const margin = 20;
const mostEnlarged = 6;

/** An SVG in which the piece is as large as it can be; empty for a key that no piece has. */
export function libraryTile(key: string, w: number, h: number): string {
  const piece = libraryItem(key);
  if (!piece) return '';
  const page = tileOf(piece);
  const scale = Math.min(tilePage.w / page.w, tilePage.h / page.h) * Math.min(w / tilePage.w, h / tilePage.h);
  return String(render(page, { scale, tileScale: scale, prefix: `t${key.replaceAll(/[^a-z\d]/gi, '')}`, fontLinks: false }));
}

function tileOf(piece: LibraryPiece): DesignPage {
  if (piece.fills === 'page') {
    const page = { ...tilePage, w: 1080, h: 1350, bg: '#ffffff' };
    return { ...page, els: pieceElements(piece, page, { x: 0, y: 0 }) };
  }
  const els = pieceElements(piece, tilePage, { x: 0, y: 0 });
  if (piece.fills) return { ...tilePage, els };
  const [only, other] = els;
  if (only?.type === 'text' && !other) Object.assign(only, ownSize(only));
  const { width, height } = boxAroundElements(els);
  const k = Math.min((tilePage.w - 2 * margin) / width, (tilePage.h - 2 * margin) / height, mostEnlarged);
  const [across, down] = [tilePage.w / k, tilePage.h / k];
  moveTo(els, { x: across / 2, y: down / 2 });
  return { ...tilePage, w: across, h: down, els };
}

/** The words are shown large rather than their wide box. */
function ownSize(words: ElementOf<'text'>): Pick<ElementOf<'text'>, 'w' | 'h'> {
  const w = textWidth(words) + 2;
  return { w, h: textHeight({ ...words, w }) };
}
