/*
 * Brings an AI answer, given as JSON text or as an object, into a design as one edit. The page is
 * cleaned first, and an empty one ends in a notice with the design untouched.
 */
import { isRecord } from '../../../../../../contract/plain-data.ts';
import { cleanPage, type ElementOf } from '../../../../../../contract/powerups/design.ts';
import { display_ActionIndicator } from '../../../../common/utils/notices.ts';
import { QZ_ChangeManager } from '../../../model/QZ_ChangeManager.ts';
import { fitText } from './drawing/text/fitting.ts';
import type { QZ_Design_ID } from './QZ_Design_ID.ts';

/** Puts what the AI has made onto the page that it was asked for. Its title names a design that the user has not named. */
export function takeAnswer(design: QZ_Design_ID, answer: unknown): void {
  const { page: given, title, isChanged } = parsed(answer);
  const page = cleanPage(given);
  if (page.els.length === 0) {
    display_ActionIndicator('The AI returned an empty design. Please try again.');
    return;
  }
  if (!isChanged) {
    // The heights are noted before the fitting, so each text is held to the height it came with
    // even if `h` changes.
    const wanted = new Map(page.els.map((element) => [element.id, element.h]));
    fitText(page, ({ id }: ElementOf<'text'>) => wanted.get(id) ?? 0);
  }
  const id = isRecord(given) ? String(given.id ?? '') : '';
  QZ_ChangeManager.edit([design], () => {
    const before = design.getFrameTitle();
    design.change('applyGen', { page, id, modify: isChanged === true });
    if (!design.text && typeof title === 'string' && title.trim() && title !== before) design.text = title.trim();
  });
}

function parsed(answer: unknown): Record<string, unknown> {
  try {
    // `Object` turns null into an empty object, as the catch does for broken JSON, so taking the
    // fields out cannot throw.
    return Object(typeof answer === 'string' ? JSON.parse(answer) : answer);
  } catch {
    return {};
  }
}
