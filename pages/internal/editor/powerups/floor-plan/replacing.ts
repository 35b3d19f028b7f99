import { display_ActionIndicator } from '#common/utils/notices.ts';
import { bounds, type FloorPlan, type GivenPlan, GUTTER, isBlank, readGivenPlan, snap } from '#contract/powerups/floor-plan.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { FLOOR_PLAN_THEMES } from './drawing/look.ts';
import type { QZ_FloorPlan_ID } from './QZ_FloorPlan_ID.ts';
import { fetchTemplate } from './stamp-library.ts';

/** In milliseconds, how long a problem shows. */
const problemTime = 5000;

/** Puts a whole plan in the place of what there is, as one undo step. It begins where that did, unless `keepsPlace`. */
export function putPlan(component: QZ_FloorPlan_ID, { plan, title, planType, theme }: GivenPlan, keepsPlace = false): void {
  const { document: before } = component;
  if (component.isReadonly || !before) return;
  if (!keepsPlace) putWhere(plan, before);
  component.stage?.selection.select([]);
  component.stage?.endMode();
  QZ_ChangeManager.edit([component], () => {
    component.change('replace', { plan });
    if (planType) component.planType = planType;
    if (title) component.text = title;
    if (Object.hasOwn(FLOOR_PLAN_THEMES, theme)) component.floorTheme = theme;
  });
}

/** Puts a plan in place of the present one, and shows it as large as the window has room. */
export function putAndShow(component: QZ_FloorPlan_ID, given: GivenPlan): void {
  putPlan(component, given);
  component.editor.showBox(component);
}

/** The plans that wait for a template. A double click on one asks for it twice. */
const waiting = new WeakSet<QZ_FloorPlan_ID>();

/** Puts a template into the plan if that is still empty: somebody may have drawn while the template was on its way. */
export async function putTemplate(component: QZ_FloorPlan_ID, id: string): Promise<void> {
  if (waiting.has(component)) return;
  waiting.add(component);
  const given = readGivenPlan(await fetchTemplate(id).catch(() => undefined));
  waiting.delete(component);
  if (!given) return display_ActionIndicator(`Could not load the ${id} template`, problemTime);
  if (!component.document || !component.onPage) return;
  if (isBlank(component.document)) putAndShow(component, { ...given, planType: given.planType || id });
  else display_ActionIndicator('Somebody has drawn here meanwhile, so the template was left out.', problemTime);
}

/** The reason why an import is no plan, or what it holds. */
export function readImport(result: unknown): GivenPlan | string {
  const given = readGivenPlan(result);
  if (!given) return 'Import failed: not a floor plan JSON';
  return given.plan.rooms.length + given.plan.items.length > 0 ? given : 'Import failed: the file has no rooms';
}

export function putImport(component: QZ_FloorPlan_ID, result: unknown): void {
  const given = readImport(result);
  if (typeof given === 'string') display_ActionIndicator(given, problemTime);
  else putAndShow(component, given);
}

/** Moves a new plan to where the old one began, or else into the corner of the component. */
function putWhere(plan: FloorPlan, before: FloorPlan): void {
  const [from, to] = [bounds(plan), bounds(before)];
  if (!from) return;
  const way = { x: snap((to?.x ?? GUTTER) - from.x), y: snap((to?.y ?? GUTTER) - from.y) };
  for (const thing of [...plan.rooms, ...plan.items, ...plan.labels]) {
    thing.x += way.x;
    thing.y += way.y;
  }
  for (const room of plan.rooms)
    if (room.lx !== undefined && room.ly !== undefined) Object.assign(room, { lx: room.lx + way.x, ly: room.ly + way.y });
}
