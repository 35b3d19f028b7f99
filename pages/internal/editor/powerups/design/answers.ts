import { lastingAddress } from '#common/media/picture-address.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { isRecord } from '#contract/plain-data.ts';
import { cleanPage, type DesignElement } from '#contract/powerups/design.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { readGenerated } from '../../components/base/GeneratingToolbar.ts';
import { fitText } from './drawing/text/fitting.ts';
import type { QZ_Design_ID } from './QZ_Design_ID.ts';

/** Puts what the AI has made onto the page that it was asked for. */
export function takeDesignAnswer(design: QZ_Design_ID, answer: unknown): void {
  const { page: given, title, isChanged, pictures, cast }: Record<string, unknown> = Object(readGenerated(answer, 'design'));
  if (Array.isArray(pictures)) {
    QZ_ChangeManager.edit([design], () => {
      design.change('fillSlots', {
        pictures: pictures.map(({ id, imageID, width, height }) => ({ id, src: lastingAddress(imageID), nw: width, nh: height })),
      });
      if (Array.isArray(cast)) design.change('keepDrawings', { cast });
    });
    return;
  }
  const page = cleanPage(withPictures(given));
  if (page.els.length === 0) {
    display_ActionIndicator('The AI returned an empty design. Please try again.');
    return;
  }
  const id = isRecord(given) ? String(given.id ?? '') : '';
  const before = new Map(design.document?.pages.find((each) => isChanged && each.id === id)?.els.map((element) => [element.id, element]));
  // What the AI has left as it was keeps its size.
  const isWritten = (element: DesignElement) =>
    element.type === 'text' && element.text !== Reflect.get(before.get(element.id) ?? {}, 'text');
  fitText({ els: page.els.filter(isWritten) }, ({ id, h }) => (!isChanged || before.has(id) ? h : 0));
  // At rest the page shows that was changed last; a user who works inside stays on theirs.
  if (!design.presence.isInUse && design.document?.pages.some((each) => each.id === id)) design.goPage(id);
  QZ_ChangeManager.edit([design], () => {
    const name = newName(design, title, isChanged === true);
    design.change('applyGen', { page, id, modify: isChanged === true, title: name });
    if (name) design.text = name;
  });
}

/**
 * The name that an answer gives a design; empty if the user has named it, or if it has several pages. A change has a title only where it
 * gives another.
 */
function newName(design: QZ_Design_ID, title: unknown, isChange: boolean): string {
  const { text, document } = design;
  const name = typeof title === 'string' ? title.trim() : '';
  const isKept = !isChange && text && (text !== document?.titled || document.pages.length > 1);
  return isKept || name === design.getFrameTitle() ? '' : name;
}

/** What was drawn along with a new page is named by its id in the library. */
function withPictures(given: unknown): unknown {
  if (!isRecord(given) || !Array.isArray(given.els)) return given;
  const shown = (element: unknown) =>
    isRecord(element) && typeof element.imageID === 'string' ? { ...element, src: lastingAddress(element.imageID) } : element;
  return { ...given, els: given.els.map(shown) };
}
