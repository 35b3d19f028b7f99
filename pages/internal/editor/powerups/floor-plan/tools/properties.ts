/*
 * Makes the title and the controls for the one thing that is selected. The id is looked up among
 * rooms, then labels, and is otherwise left to the item controls. Most controls write through a
 * `plan.change` of their own, but the sides of an item go through the stage's `setBox`. The
 * document keeps lengths in grid units, and `lengthBox` is where they turn into the unit of the
 * plan and back.
 */
import { html, nothing } from 'lit';
import { colorBox, dropDown, numberBox, textArea, textField } from '#common/widgets/controls.ts';
import { fmtArea, fromUnit, inUnit, type Unit, unitOf } from '#contract/powerups/floor-plan/units.ts';
import { isOpening, MIN_ROOM, type PlanLabel, ROOM_TYPES, type Room, roomType, stampOf, U } from '#contract/powerups/floor-plan.ts';
import { themeOf } from '../drawing/look.ts';
import type { QZ_FloorPlan_ID } from '../QZ_FloorPlan_ID.ts';
import type { PlanStage } from './PlanTool.ts';

/** The name of what is selected, and the area of a room. */
export function planPartTitle(plan: QZ_FloorPlan_ID, id?: string): readonly [string, string] {
  const { rooms = [], items = [], assets } = plan.document ?? {};
  const room = rooms.find((each) => each.id === id);
  const item = items.find((each) => each.id === id);
  if (room) return [room.label, fmtArea(room.w, room.h, unitOf(plan.units))];
  // Labels are not looked up: any id that is neither room nor item counts as one, even while the
  // plan has no document.
  const isLabel = id !== undefined && !item;
  return [item ? (stampOf({ ...(assets && { assets }) }, item.asset)?.label ?? item.asset) : isLabel ? 'Label' : 'Properties', ''];
}

/** What can be said of the one thing that is selected. */
export function planProperties(plan: QZ_FloorPlan_ID, stage: PlanStage): unknown {
  const [id, other] = stage.selection.ids;
  if (id === undefined) return undefined;
  if (other !== undefined) return html`<p class="qz-quiet stage-panel-note">Select one thing alone to change it here.</p>`;
  const room = plan.document?.rooms.find((each) => each.id === id);
  const label = plan.document?.labels.find((each) => each.id === id);
  // Items come last, so an id that fits nothing ends there too and leaves the section empty.
  const controls = room ? roomControls(plan, room) : label ? textOf(plan, label) : itemControls(plan, stage, id);
  return html`<div class="qz-section-body">${controls}</div>`;
}

const types = Object.fromEntries(ROOM_TYPES.map(({ id, label }) => [id, label]));

/** A length in the unit of the plan. */
function lengthBox(label: string, unit: Unit, length: number, write: (length: number) => void, least: number): unknown {
  // Callers deal in grid units only. At half a metre to the unit, a typed 4.5 m is written as 9.
  // The least length is converted as well, whereas the maximum is a plain number in the shown
  // unit. The steps for cm and m are the same length, a quarter of a metre.
  const property = { value: inUnit(length, unit), write: (value: number) => write(fromUnit(value, unit)) };
  return numberBox(label, property, { min: inUnit(least, unit), max: 10_000, step: unit === 'cm' ? 25 : unit === 'm' ? 0.25 : 1, unit });
}

const textOf = (plan: QZ_FloorPlan_ID, { id, text }: PlanLabel) =>
  textField('Text', { value: text, write: (text) => plan.change('write', { id, text }) }, { width: 'wide' });

/**
 * Each control sends only the id and the one value it is about, so a new width leaves the depth
 * out of the change. The button that places the name automatically is there only while the room
 * has an `lx`.
 */
function roomControls(plan: QZ_FloorPlan_ID, { id, label, type, w, h, fill, note = '', lx }: Room): unknown {
  const unit = unitOf(plan.units);
  const color = {
    value: fill ?? '',
    isOpaque: true,
    write: (fill: string) => plan.change('setfill', { id, fill }),
    // Shows a color in the plan while it is being picked; `write` is what makes the change.
    preview: (fill: string) => plan.preview('setfill', { id, fill }),
  };
  return [
    textField('Name', { value: label, write: (text) => plan.change('write', { id, text }) }, { width: 'wide' }),
    dropDown('Type', { value: roomType(type).id as string, write: (type) => plan.change('settype', { id, type }) }, types, {
      width: 'wide',
    }),
    lengthBox('Width', unit, w, (w) => plan.change('setsize', { id, w }), MIN_ROOM),
    lengthBox('Depth', unit, h, (h) => plan.change('setsize', { id, h }), MIN_ROOM),
    // A blueprint has no floors.
    themeOf(plan.floorTheme).floor
      ? html`<span class="qz-label is-wide">Color${colorBox('Floor color', color, { whenEmpty: 'By type' })}</span>`
      : nothing,
    textArea('Note', { value: note, write: (note) => plan.change('setnote', { id, note }) }, { width: 'wide' }),
    lx === undefined
      ? nothing
      : html`<button class="qz-btn is-wide" @click=${() => plan.change('placelabel', { id })}>Place the name automatically</button>`,
  ];
}

/** The smallest side of furniture and of doors, in grid units. */
const leastSize = 0.4;

function itemControls(plan: QZ_FloorPlan_ID, { selection, commands }: PlanStage, id: string): unknown {
  const item = plan.document?.items.find((each) => each.id === id);
  const { box } = selection;
  // The sizes are read from the selection's box and not from the item, so both have to be there.
  if (!item || !box) return undefined;
  const unit = unitOf(plan.units);
  // The box is in drawing units, hence the division by `U` and the multiplication on the way back.
  // Only the changed side is handed to `setBox`.
  const side = (label: string, name: 'width' | 'height') =>
    lengthBox(label, unit, box[name] / U, (length) => commands.setBox({ [name]: length * U }), leastSize);
  // An opening has one size to set, its length along the wall. Turned by 90 it runs up and down,
  // so that length is the height of the box, though the field still says width.
  if (isOpening(item.asset)) return side('Width', item.r === 90 ? 'height' : 'width');
  return [side('Width', 'width'), side('Depth', 'height')];
}
