/*
 * Opens a searchable drawer of stamps, from which a click or a drag puts one into the plan. A
 * click goes to `addStampFromPalette`; a drag runs the gesture of `carryStamp`, which previews an
 * `additem` change while the pointer is over the ground and makes that same change on release.
 */
import { html } from 'lit';
import type { TileGroup } from '#common/widgets/lists/TileGrid.ts';
import type { StampCatalogue } from '#contract/powerups/floor-plan/library.ts';
import { fmtDims, unitOf } from '#contract/powerups/floor-plan/units.ts';
import { type FloorPlan, type Stamp, U } from '#contract/powerups/floor-plan.ts';
import type { Gesture } from '#stage/run-gesture.ts';
import { TileDrawer } from '../../stage/TileDrawer.ts';
import type { QZ_FloorPlan_ID } from '../QZ_FloorPlan_ID.ts';
import { findStamps, recentStamps, thumbOf } from '../stamp-library.ts';
import type { PlanStage } from './PlanTool.ts';

const size = [84, 84] as const;

/** The library in focus mode, where the board's own panel is out of sight. */
export function openStampDrawer(plan: QZ_FloorPlan_ID, stage: PlanStage, library: StampCatalogue, anchor: HTMLElement): void {
  const groups = (search: string): TileGroup<Stamp>[] => {
    // A search that is blank once trimmed gives the recent stamps and then a group for each
    // category. Any other gives one group without a title, or an empty list when nothing matches.
    const found = { size, items: findStamps(library, search) };
    if (search.trim()) return found.items.length > 0 ? [found] : [];
    const byCategory = library.categories.map(({ id, label }) => ({
      title: label,
      size,
      items: library.assets.filter(({ cat }) => cat === id),
    }));
    return [{ title: 'Recent', size, items: recentStamps(library) }, ...byCategory];
  };
  new TileDrawer<Stamp, FloorPlan>(stage, plan.editor.canvas.holder, {
    label: 'Furniture',
    search: 'Search furniture',
    className: 'plan-drawer',
    // A stamp without a label goes by its key.
    name: ({ key, label = key, w, h }) => `${label} · ${w} × ${h} units (${fmtDims(w, h, unitOf(plan.units))})`,
    face: (stamp) => html`<img src=${thumbOf(stamp)} alt="" loading="lazy" /><span class="qz-clip">${stamp.label}</span>`,
    take: (stamp) => plan.addStampFromPalette(stamp.key, undefined, undefined, stamp),
    carry: (stamp) => carryStamp(plan, stage, stamp),
    groups,
    nothingFound: (search) => `No stamps match "${search.trim()}".`,
  }).open(anchor);
}

/** Drags a stamp into the plan, which shows it where it would stand. */
function carryStamp(plan: QZ_FloorPlan_ID, stage: PlanStage, stamp: Stamp): Gesture {
  // In grid units, and undefined while the pointer is off the ground, so letting go there adds
  // nothing.
  let at: { readonly x: number; readonly y: number } | undefined;
  const end = (isKept: boolean) => {
    // The preview ends whether or not the stamp is kept, and before the real change is made. Only
    // a change that gives back an id is followed by a selection.
    plan.endPreview();
    if (!isKept || !at) return;
    const id = plan.change('additem', { stamp, ...at });
    if (id) plan.select([id]);
  };
  return {
    cursor: 'grabbing',
    move(event) {
      const { x, y } = stage.view.toDrawing(event);
      const ground = stage.scene.ground;
      // All four edges of the ground count as inside. The comparison is in drawing units; the
      // division by `U` comes after it.
      const isOver = x >= ground.x && y >= ground.y && x <= ground.x + ground.width && y <= ground.y + ground.height;
      at = isOver ? { x: x / U, y: y / U } : undefined;
      if (at) plan.preview('additem', { stamp, ...at });
      else plan.endPreview();
    },
    end: () => end(true),
    cancel: () => end(false),
  };
}
