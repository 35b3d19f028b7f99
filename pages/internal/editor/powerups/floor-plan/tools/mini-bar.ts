/*
 * Builds the buttons over the selection from the plan's document and the selected ids. Without
 * either there is nothing, several things get a count, and a single one gets tools by its kind:
 * room, item, or else text. The buttons act through `plan.change` or the stage, and a picked room
 * type also goes to `choose`, so the caller learns of it.
 */
import { html, nothing } from 'lit';
import { toolButton } from '#common/widgets/controls.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { fmtDims, unitOf } from '#contract/powerups/floor-plan/units.ts';
import {
  type floorPlanChanges,
  isHinged,
  isOpening,
  itemSize,
  type PlanItem,
  ROOM_TYPES,
  type Room,
  roomType,
  stampOf,
} from '#contract/powerups/floor-plan.ts';
import { stageButton } from '../../stage/menus.ts';
import type { QZ_FloorPlan_ID } from '../QZ_FloorPlan_ID.ts';
import type { PlanStage } from './PlanTool.ts';
import { tellOfSeveral } from './several-tip.ts';

const split = html`<i class="qz-split"></i>`;

/** The buttons over what is selected. `choose` hears which type a room was given. */
export function miniBar(plan: QZ_FloorPlan_ID, stage: PlanStage, choose: (type: string) => void): unknown {
  const { ids } = stage.selection;
  const [id, other] = ids;
  const { document } = plan;
  if (!document || id === undefined) return nothing;
  const last = [stageButton(stage, 'duplicate'), stageButton(stage, 'delete')];
  if (other !== undefined) return [html`<span class="plan-named">${ids.length} selected</span>`, split, last];
  const room = document.rooms.find((each) => each.id === id);
  const item = document.items.find((each) => each.id === id);
  // An id that is neither a room nor an item is treated as text further down, hence the second
  // wording.
  const rename = toolButton(room ? 'Rename' : 'Edit text', 'pencil', () => stage.writing.start(id));
  if (room) return [typeButton(plan, room, choose), rename, propertiesButton(plan, stage), split, last];
  if (!item) return [rename, split, last];
  // Called each time the bar is built for a single item; the function itself sees to it that the
  // tip does not come back.
  tellOfSeveral();
  return [itemTools(plan, item), split, last];
}

/** Missing where the properties stand at the right anyway. */
const propertiesButton = (plan: QZ_FloorPlan_ID, stage: PlanStage) =>
  plan.editor.keepsPanelOpen ? '' : toolButton('Properties', 'adjustments-horizontal', () => stage.toggleProperties());

export const swatchOf = (color: string): unknown => html`<i class="qz-swatch" style="--color: ${color}"></i>`;

function typeButton(plan: QZ_FloorPlan_ID, { id, type }: Room, choose: (type: string) => void): unknown {
  const present = roomType(type);
  // The check mark compares objects, not ids, so it relies on `roomType` giving back the very
  // entry of `ROOM_TYPES`.
  const items = ROOM_TYPES.map((each) => ({
    label: each.label,
    picture: swatchOf(each.color),
    checked: each === present,
    run: () => {
      // `choose` hears the type even if the room has it already, so picking the present type still
      // sets it for the caller.
      choose(each.id);
      plan.change('settype', { id, type: each.id });
    },
  }));
  return html`<button class="qz-btn is-plain" aria-label="Room type: ${present.label}" aria-haspopup="menu" @click=${({ currentTarget }: Event) => openMenu(currentTarget as HTMLElement, items)}>
    ${swatchOf(present.color)}${present.label}
  </button>`;
}

/** What a symbol is, is not always plain from the symbol. */
function itemTools(plan: QZ_FloorPlan_ID, item: PlanItem): unknown {
  const { asset, id } = item;
  const { document = {} } = plan;
  const [stamp, size] = [stampOf(document, asset), itemSize(document, item)];
  const name = stamp?.label ?? asset;
  // One differing side is enough: for a stamp of 4 × 2, an item of 5 × 2 can be reset and one of 4
  // × 2 cannot. An asset without a known stamp has no standard size to go back to.
  const hasOwnSize = stamp && (size.w !== stamp.w || size.h !== stamp.h);
  const does = (name: keyof Pick<typeof floorPlanChanges, 'rotate' | 'hinge' | 'flip' | 'resetsize'>) => () =>
    plan.change(name, { ids: [id] });
  // Openings get no rotate button, and their flip is worded as a swing, though it makes the same
  // `flip` change.
  return [
    html`<span class="plan-named" title=${name}>${name}<small>${fmtDims(size.w, size.h, unitOf(plan.units))}</small></span>`,
    split,
    isOpening(asset) ? nothing : toolButton('Rotate 90° (R)', 'rotate-clockwise', does('rotate')),
    isHinged(asset) ? toolButton('Hinge on other end (H)', 'flip-horizontal', does('hinge')) : nothing,
    toolButton(isOpening(asset) ? 'Swing to other side' : 'Flip', 'flip-vertical', does('flip')),
    hasOwnSize ? toolButton('Back to standard size', 'arrows-minimize', does('resetsize')) : nothing,
  ];
}
