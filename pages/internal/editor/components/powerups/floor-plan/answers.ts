import {
  bounds,
  type FloorPlan,
  GUTTER,
  isBlank,
  readFloorPlan,
  snap,
  storedFloorPlan,
} from '../../../../../../contract/powerups/floor-plan.ts';
import { display_ActionIndicator } from '../../../../common/utils/notices.ts';
import { QZ_ChangeManager } from '../../../model/QZ_ChangeManager.ts';
import { convertPrompt, readGenerated } from '../../base/GeneratingToolbar.ts';
import type { QZ_FloorPlan_ID } from './QZ_FloorPlan_ID.ts';

/** What the AI reads of a plan; empty for a blank one. */
export function contentOf({ document: plan, text: title }: QZ_FloorPlan_ID): object | undefined {
  if (!plan || isBlank(plan)) return undefined;
  const { frame: _frame, assets: _assets, ...content } = storedFloorPlan(plan);
  return { title, ...content };
}

const form = 'rooms with sizes in grid units of 0.5 m, furniture items and labels; ';

export const conversionPrompt = (plan: QZ_FloorPlan_ID, prompt: string, toCompName: string): string =>
  convertPrompt(prompt, toCompName, 'floor plan', JSON.stringify(contentOf(plan) ?? {}), form);

/** Puts what the AI has made into the plan. Its title names one that the user has not named. */
export function takeAnswer(component: QZ_FloorPlan_ID, answer: unknown): void {
  const { title, isChanged, ...given }: Record<string, unknown> = Object(readGenerated(answer, 'floor plan'));
  const plan = readFloorPlan(given);
  const before = component.document;
  if (plan.rooms.length === 0) {
    display_ActionIndicator(before && !isBlank(before) ? unchanged : nothingMade, 5000);
    return;
  }
  if (!isChanged) putWhere(plan, before);
  QZ_ChangeManager.edit([component], () => {
    component.change('replace', { plan });
    if (!component.text && typeof title === 'string' && title.trim()) component.text = title.trim();
  });
}

const unchanged = 'AI generation failed — your plan was left unchanged. Please retry.';
const nothingMade = 'AI could not produce a plan for that prompt. Try a more specific description.';

/** A new plan begins where the old one did, and else in the corner of the component. */
function putWhere(plan: FloorPlan, before: FloorPlan | undefined): void {
  const [from, to] = [bounds(plan), before && bounds(before)];
  if (!from) return;
  const way = { x: snap((to?.x ?? GUTTER) - from.x), y: snap((to?.y ?? GUTTER) - from.y) };
  for (const thing of [...plan.rooms, ...plan.items, ...plan.labels]) {
    thing.x += way.x;
    thing.y += way.y;
  }
}
