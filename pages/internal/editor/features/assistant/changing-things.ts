/*
 * Changes existing components one after another, as the AI was asked to, and collects a sentence
 * for each one that could not be changed. One failure does not keep the rest from their turn; only
 * an abort ends the whole run. An empty result means that all went well.
 */
import type { WindowCalls } from '#contract/ai/hands.ts';
import type { Generated } from '../../components/base/GeneratingToolbar.ts';
import { kindTitleOf } from '../../components/base/layers.ts';
import { changeContent } from '../../generating/change-content.ts';
import { fillComponent } from '../../generating/fill-component.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import type { AssistantController } from './AssistantController.ts';
import { _friendlyCompLabel } from './component-cards.ts';

/** Frames that show how far the AI is. */
interface Showing {
  whileGenerating?(caption: string, work: () => Promise<unknown>): Promise<unknown>;
}

/** Has applications and prototypes changed, each in the way of its kind. Answers why some are not. */
export async function changeThings(
  { editor, conversation }: AssistantController,
  page: QZ_Page,
  { words, cids = [], instructions, brand }: WindowCalls['change'],
  signal: AbortSignal,
): Promise<readonly string[]> {
  const problems: string[] = [];
  for (const cid of cids) {
    const component = page.getComponentByCID(cid) as (QZ_Component & Generated & Showing) | null;
    if (!component?.MODIFYAI) {
      problems.push('What was to change is no longer here.');
      continue;
    }
    const more = { ...(instructions && { instructions }), ...brand };
    const change = async () => {
      // Noted before the wait, since the user may turn to another page meanwhile. The answer is
      // filled in from here only for a page that was not open at the start.
      const isOpen = page === editor.page;
      const answer = await changeContent(component, words, more, signal);
      if (answer && !isOpen) await fillComponent(editor, component, page, answer);
    };
    const caption = `Changing your ${kindTitleOf(component).toLowerCase()}…`;
    // A component without a frame for progress runs the change directly. Where there is one, its
    // promise is the result, so the change does not run twice.
    const work = () => component.whileGenerating?.(caption, change) ?? change();
    // Taken before the work, so that the message below can still name a component that is gone by
    // then.
    const label = _friendlyCompLabel(component);
    try {
      await conversation.step('Changing', label, work);
      if (!page.getComponentByCID(cid)) problems.push(`“${label}” has been deleted meanwhile.`);
    } catch (error) {
      if (Object(error).name === 'AbortError') throw error;
      problems.push((error as Error).message);
    }
  }
  return problems;
}
