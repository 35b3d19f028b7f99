import { notice } from '#common/widgets/notice.ts';
import type { AIAnswer } from '#contract/ai/requests.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import { QZ_PagePool } from '../model/QZ_PagePool.ts';
import { changeTexts, type Texts } from './changing.ts';
import { editByAI } from './own-edits.ts';

export const notShown = 'This window cannot show what the AI has made.';
export const notUsable = "The model's answer could not be used. Try again, or take a larger model.";

/** A component that takes an answer of the AI. */
export interface Filled extends QZ_Component {
  /** `changed` are the texts that the AI was to change. False for an answer that is none for this kind, which changes nothing. */
  sendGenText(answer: Pick<AIAnswer, 'data'>, replace: boolean, changed?: Texts): unknown;
  /** Whether the answer is for this one and not for another of its kind, as when it fills a part of it. */
  isMeantBy?(answer: Pick<AIAnswer, 'data'>): boolean;
  /** Looks something up before the component takes the answer. Answers the function that then takes it. */
  prepareAnswer?(answer: Pick<AIAnswer, 'data'>, changed?: Texts): Promise<(() => unknown) | undefined>;
}

export const isFilled = (component: QZ_Component | null | undefined): component is Filled =>
  typeof Reflect.get(component ?? {}, 'sendGenText') === 'function' && Reflect.get(component ?? {}, 'generating') !== undefined;

/** What gives an answer to a component, once that has looked up all that it needs. Nothing where it can make nothing of it. */
export const fillingOf = async (
  component: Filled,
  answer: Pick<AIAnswer, 'data'>,
  changed?: Texts,
): Promise<(() => unknown) | undefined> =>
  component.prepareAnswer ? component.prepareAnswer(answer, changed) : () => component.sendGenText(answer, true, changed);

/** An answer may lack something that was asked for. */
export function tellLack({ data }: Pick<AIAnswer, 'data'>): void {
  if (typeof data?.problem === 'string') notice(data.problem, { time: 8000 });
}

/**
 * Gives the answer to the component that asked from this page, as one undo step. The user may have gone to another page meanwhile, where
 * a co-editor's work lets the window forget this one. What was deleted needs no answer. `changed` are the texts that the AI has changed;
 * without them it has written anew. Rejects where the component can make nothing of the answer.
 */
export async function fillComponent(
  editor: EditorController,
  { cid }: QZ_Component,
  page: QZ_Page | null,
  answer: AIAnswer,
  changed?: Texts,
): Promise<void> {
  const isHolder = (each: QZ_Page | null): each is QZ_Page => each?.loaded === true && each.getComponentByCID(cid) !== null;
  let holder = isHolder(page) ? page : QZ_PagePool.getPages().data.find(isHolder);
  if (!holder && page && QZ_PagePool.getPage(page.eid) === page && !page.loaded) {
    await editor.loadPage(page);
    holder = page;
  }
  const component = holder?.getComponentByCID(cid);
  if (!holder || !isFilled(component)) return;
  const fill = await fillingOf(component, answer, changed);
  if (!component.onPage) return;
  let isTaken = fill !== undefined;
  const take = () => {
    isTaken = fill?.() !== false;
  };
  if (fill) editByAI([component], () => (changed ? changeTexts(component, changed, take) : take()), { page: holder });
  if (!isTaken) throw new Error(notUsable);
  if (holder === editor.page) editor.followWriting();
  tellLack(answer);
}
