import { display_ActionIndicator } from '#common/utils/notices.ts';
import { type FloorPlan, type floorPlanChanges, fullOf, fullWith, MAX_ITEMS, MAX_ROOMS } from '#contract/powerups/floor-plan.ts';

/** Whether a plan has refused to add something. What is added answers its id, or several. */
export const isRefused = (answer: unknown): boolean => answer === '' || (Array.isArray(answer) && answer.length === 0);

const full = { rooms: `Room limit reached (${MAX_ROOMS})`, items: `Item limit reached (${MAX_ITEMS})`, labels: 'Label limit reached' };
const added = { addroom: { rooms: 1 }, additem: { items: 1 }, addlabel: { labels: 1 } } as const;

/** Says why nothing was added to a plan. */
export function tellPlanRefusal(plan: FloorPlan, name: keyof typeof floorPlanChanges, fields: readonly unknown[]): void {
  const isPaste = name === 'paste';
  const limit = isPaste
    ? fullWith(plan, Object(fields[0]).copies)
    : Object.hasOwn(added, name) && fullOf(plan, added[name as keyof typeof added]);
  if (limit) display_ActionIndicator(full[limit], 5000);
  else if (isPaste || name === 'additem') display_ActionIndicator('Drop doors and windows onto a wall');
}
