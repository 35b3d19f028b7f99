import { type Catalogue, contentTypeOf } from './catalogue.ts';
import type { Automation } from './record.ts';
import { readApp } from './source.ts';

/** Whether AI or a list finds the items, and whether AI makes something of them or they are placed as they are. */
export type MakeMode = 'ai' | 'copy' | 'pick' | 'listed';

export function modeOf({ make: { build, readBy } }: Pick<Automation, 'make'>): MakeMode {
  if (build === 'place') return readBy === 'ai' ? 'pick' : 'copy';
  return readBy === 'list' ? 'listed' : 'ai';
}

/** Whether an automation could work in this mode, with a note that says why not. */
export function modeCan(automation: Automation, mode: MakeMode, catalogue: Catalogue): { readonly can: boolean; readonly note?: string } {
  const { when, make } = automation;
  const isPlaceOnly = contentTypeOf(catalogue, automation)?.placeOnly;
  const wrongType = { can: false, note: 'Not for this type' };
  if (mode === 'ai') return isPlaceOnly ? wrongType : { can: true };
  const app = readApp(automation, catalogue);
  if (!app) return { can: false, note: 'Pick an app first' };
  if (mode === 'listed' ? isPlaceOnly : !make.type || !catalogue.placeable[make.type]) return wrongType;
  if (mode === 'pick' || when?.kind === 'app') return { can: true };
  return app.queries.some((query) => query.isListed) ? { can: true } : { can: false, note: `${app.name} can't do this yet` };
}

/** The same automation in another way, whether or not it can. */
export function inMode<Copy extends Pick<Automation, 'make'>>(automation: Copy, mode: MakeMode): Copy {
  const { build: _, readBy: __, place = { fields: {} }, agent, ...make } = automation.make;
  if (mode === 'ai') return { ...automation, make: { ...make, ...(agent && { agent }) } };
  if (mode === 'listed') return { ...automation, make: { ...make, ...(agent && { agent }), readBy: 'list' } };
  return { ...automation, make: { ...make, build: 'place', place, ...(mode === 'pick' && { readBy: 'ai' }) } };
}
