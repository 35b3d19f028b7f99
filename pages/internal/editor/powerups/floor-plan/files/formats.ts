import { type FloorPlan, storedFloorPlan } from '#contract/powerups/floor-plan.ts';
import { planPicture } from '../drawing/plan-svg.ts';
import type { QZ_FloorPlan_ID } from '../QZ_FloorPlan_ID.ts';
import { loadArtwork } from '../stamp-library.ts';

export interface PlanFile {
  readonly label: 'JSON' | 'SVG';
  readonly mime: string;
  readonly filename: string;
  readonly content: string;
}

/** The name of a plan's file without its ending: letters, digits, "-" and "_", without capitals. */
export function planFileBase(title: string): string {
  const plain = title.replace(/[^\p{L}\p{N}_ -]/gu, '').trim();
  return plain.replace(/\s+/g, '-').toLowerCase() || 'floor-plan';
}

export function planJSON(plan: FloorPlan, title: string): string {
  const { version, unit, ...rest } = storedFloorPlan(plan);
  return JSON.stringify({ version, unit, ...rest, ...(title && { title }) }, null, 2);
}

/** The plan as a text of its own, as it looks on the board. */
export async function makeOutput(component: QZ_FloorPlan_ID, plan: FloorPlan, label: PlanFile['label']): Promise<PlanFile> {
  const { text: title, look, lettering: font } = component;
  const base = planFileBase(title);
  if (label === 'JSON') return { label, mime: 'application/json', filename: `${base}.json`, content: planJSON(plan, title) };
  const { svg: content } = planPicture(plan, { ...look, font, title, artwork: await loadArtwork(plan) });
  return { label, mime: 'image/svg+xml', filename: `${base}.svg`, content };
}

export function countsLine({ rooms, items }: FloorPlan): string {
  const count = (number: number, noun: string) => `${number} ${noun}${number === 1 ? '' : 's'}`;
  return `${count(rooms.length, 'room')}, ${count(items.length, 'item')}`;
}
