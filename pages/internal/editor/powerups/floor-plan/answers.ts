import { display_ActionIndicator } from '#common/utils/notices.ts';
import { fmtDims, unitOf } from '#contract/powerups/floor-plan/units.ts';
import { isBlank, keepPlanStyles, readGivenPlan, stampOf, storedFloorPlan } from '#contract/powerups/floor-plan.ts';
import { convertPrompt, readGenerated } from '../../components/base/GeneratingToolbar.ts';
import type { QZ_FloorPlan_ID } from './QZ_FloorPlan_ID.ts';
import { putPlan } from './replacing.ts';

/** What the AI reads of a plan; empty for a blank one. */
export function planContent({ document: plan, text: title, floorTheme: theme }: QZ_FloorPlan_ID): object | undefined {
  if (!plan || isBlank(plan)) return undefined;
  const { frame: _frame, assets: _assets, ...content } = storedFloorPlan(plan);
  return { title, theme, ...content };
}

/** What somebody reads who does not change the plan: rooms with their sizes, then what stands in them. */
export function wordsOfPlan({ document: plan, text: title, units }: QZ_FloorPlan_ID): string {
  if (!plan) return title;
  const unit = unitOf(units);
  const rooms = plan.rooms.map(({ label, w, h }) => `${label} ${fmtDims(w, h, unit)}`);
  const furniture = plan.items.map((item) => stampOf(plan, item.asset)?.label);
  const lines = [title, ...rooms, [...new Set(furniture)].filter(Boolean).join(', '), ...plan.labels.map(({ text }) => text)];
  return lines.filter(Boolean).join('\n');
}

const form = 'rooms with sizes in grid units of 0.5 m, furniture items and labels; ';

export const planConversionPrompt = (plan: QZ_FloorPlan_ID, prompt: string, toCompName: string): string =>
  convertPrompt(prompt, toCompName, 'floor plan', JSON.stringify(planContent(plan) ?? {}), form);

/** Puts what the AI has made into the plan. What it has changed stays where it is, with the looks that the user gave it. */
export function takePlanAnswer(component: QZ_FloorPlan_ID, answer: unknown): void {
  const { isChanged, ...value }: Record<string, unknown> = Object(readGenerated(answer, 'floor plan'));
  const given = readGivenPlan(value);
  const before = component.document;
  if (!given || given.plan.rooms.length === 0) {
    display_ActionIndicator(before && !isBlank(before) ? unchanged : nothingMade, 5000);
    return;
  }
  if (isChanged && before) keepPlanStyles(given.plan, before);
  // The title of a new one names what the user has not named. A change has one only where it gives another.
  const title = isChanged || !component.text ? given.title : '';
  const theme = isChanged ? String(value.theme ?? '') : given.theme;
  putPlan(component, { ...given, title, theme }, Boolean(isChanged));
}

const unchanged = 'AI generation failed — your plan was left unchanged. Please retry.';
const nothingMade = 'AI could not produce a plan for that prompt. Try a more specific description.';
