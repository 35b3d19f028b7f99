import type { Point } from '#common/utils/geometry.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { pageRoom, type SizePreset } from '#contract/powerups/design.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import type { Design } from '../Design.ts';
import { fontSpecs, whenFonts } from '../drawing/text/fonts.ts';
import { freePoint } from '../free-point.ts';
import type { DesignPageSize, LibraryPiece } from './builders.ts';
import { boxAroundElements, pieceElements } from './placing.ts';

/** In milliseconds, until a piece goes without its letters. */
const fontPatience = 1500;

const middleOf = ({ w, h }: DesignPageSize): Point => ({ x: w / 2, y: h / 2 });

/**
 * Puts a piece onto the page of a design: about a point of it, at a free place where the user sees it, or in the middle. A whole page comes
 * onto an empty one, or as a new one.
 */
export async function putPiece(design: Design, piece: LibraryPiece, at?: Readonly<Point> | 'free'): Promise<void> {
  const isPage = piece.fills === 'page';
  const firstSize = (design.presets.find(({ key }) => isPage && key.endsWith('portrait')) ?? design.presets[0]) as SizePreset;
  const draft = { id: '', bg: 'none', els: [], ...(design.page ?? firstSize) };
  // How high its texts are says where the rest lies.
  await whenFonts(fontSpecs({ els: pieceElements(piece, draft, middleOf(draft)) }), fontPatience);
  if (!design.onPage || design.isReadonly) return;
  QZ_ChangeManager.edit([design], () => {
    if (!design.page) design.change('resizePage', firstSize);
    else if (isPage && design.page.els.length > 0) {
      if (design.document && !pageRoom(design.document)) {
        display_ActionIndicator(`This ${design.kindTitle.toLowerCase()} has no room for another ${design.pageTitle.toLowerCase()}`);
        return;
      }
      design.addPage();
    }
    const { page } = design;
    if (!page) return;
    const middle = (at === 'free' ? design.middleInSight : at) ?? middleOf(page);
    const els = pieceElements(piece, page, middle);
    const isFree = at === 'free' && !piece.fills;
    const placed = isFree ? pieceElements(piece, page, freePoint(page, boxAroundElements(els), design.partInSight)) : els;
    // Places for pictures fill the page, and would cover what is there.
    design.addElements(placed, piece.fills === 'back');
    // A user who presses Delete now does not mean the whole page.
    if (isPage) design.select([]);
  });
}
