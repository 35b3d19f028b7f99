import { html, nothing } from 'lit';
import type { Box } from '#common/utils/geometry.ts';
import { numberBox } from '#common/widgets/controls.ts';
import { aroundAll } from '#editor/components/base/around-all.ts';
import type { Stage } from '#stage/Stage.ts';

/** The position and the size of the selection; a single thing also has its angle. */
export function placeSection(stage: Stage): unknown {
  return stage.selection.box ? html`<div class="qz-section-body">${placeFields(stage)}</div>` : nothing;
}

/** The fields for the place and size of the selection, without those that follow from something else. */
export function placeFields<Document>(
  { selection, commands, scene }: Pick<Stage<Document>, 'selection' | 'commands' | 'scene'>,
  without: readonly (keyof Box)[] = [],
): unknown {
  const { box, things } = selection;
  const [only, other] = things;
  if (!box) return nothing;
  const disabled = !commands.canPlace;
  const field = (label: string, name: keyof Box, min: number) =>
    without.includes(name)
      ? nothing
      : numberBox(label, { value: box[name], write: (value) => commands.setBox({ [name]: value }) }, { min, max: 100_000, disabled });
  const angle = { value: box.angle, write: (value: number) => commands.setAngle(value) };
  return html`${aroundAll(things.length)}${field('X', 'x', -100_000)}${field('Y', 'y', -100_000)}${field('W', 'width', 1)}${field('H', 'height', 1)}
    ${other || only?.isGroup || scene.isUpright ? nothing : numberBox('Angle', angle, { min: 0, max: 360, unit: '°', icon: 'angle', disabled })}`;
}
