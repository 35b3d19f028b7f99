/*
 * Provides the picture tools over the selection and the fields that say how much of a picture is
 * cut off. Both find the croppable picture and its cut shares through the same helpers, which
 * compare the shown box with the frame of the whole picture. Changes go through the stage as
 * "crop" or "setprops", so nothing here alters a node directly.
 */
import { html, nothing } from 'lit';
import { addressNow, lastingAddress, loadPicture } from '#common/media/picture-address.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { numberBox, toolButton } from '#common/widgets/controls.ts';
import type { Thing } from '#stage/Scene.ts';
import type { Stage } from '#stage/Stage.ts';
import type { Side } from '#stage/sides.ts';
import type { wireframeChanges } from './document/changes.ts';
import { croppedIn } from './document/cropping.ts';
import type { WireframeScreen } from './document/screen.ts';
import { picProp } from './drawing/registry.ts';
import type { QZ_Wireframe_ID } from './QZ_Wireframe_ID.ts';
import { uncrop, WireframeCropping } from './WireframeCropping.ts';
import type { WireframeScene } from './WireframeScene.ts';

/** The picture tools over the selection, when all of it can show a picture. */
export function widgetPictureTools(wireframe: QZ_Wireframe_ID, stage: Stage<WireframeScreen>, scene: WireframeScene): unknown {
  const { things, ids } = stage.selection;
  // A single selected widget that cannot hold a picture hides the tools, since the choice is
  // written to the whole selection.
  if (things.length === 0 || !things.every(({ kind = '' }) => picProp(kind))) return nothing;
  const shown = things.filter((thing) => hasPicture(scene, thing));
  const id = croppableIn(stage, scene);
  // One side with a share above 0 is enough to offer the whole picture again.
  const isCropped = id !== undefined && cutOff(scene, id).some((share) => share > 0);
  return [
    toolButton('Picture', 'photo', () => choose(wireframe, stage)),
    shown.length > 0 ? toolButton('Remove the picture', 'photo-off', () => show(stage, ids, undefined)) : nothing,
    id !== undefined ? toolButton('Crop', 'crop', () => stage.begin(new WireframeCropping(stage, scene, id))) : nothing,
    isCropped ? toolButton('Show all of it', 'maximize', () => uncrop(stage, id)) : nothing,
  ];
}

/** How much of a picture is cut off at each side, in the properties. */
export function cropSection(stage: Stage<WireframeScreen>, scene: WireframeScene): unknown {
  const id = croppableIn(stage, scene);
  if (id === undefined) return nothing;
  const shares = cutOff(scene, id);
  const field = (label: string, index: 0 | 1 | 2 | 3, side: Side) => {
    const write = (percent: number) => {
      const node = scene.nodeOf(id);
      const { frame } = (node && croppedIn(node, scene.look)) ?? {};
      // Turns the typed percentage into a way for the edge. From 10 to 25 percent in a frame 400
      // wide, the left edge goes 60 to the right, and the right edge goes 60 to the left.
      const way = (percent / 100 - (shares[index] ?? 0)) * (index > 1 ? -1 : 1);
      if (frame) stage.change<typeof wireframeChanges, 'crop'>('crop', { id, side, x: way * frame.w, y: way * frame.h });
    };
    // Only the number shown is rounded, to a tenth of a percent: 0.1234 shows as 12.3, while the
    // way is reckoned from the exact share.
    return numberBox(label, { value: Math.round((shares[index] ?? 0) * 1000) / 10, write }, { max: 98, unit: '%', decimals: 1 });
  };
  return html`<div class="qz-section-body" role="group" aria-label="Cut off">
    <span class="qz-label is-wide">Cut off</span>
    ${field('Left', 0, 'WW')}${field('Right', 2, 'EE')}${field('Top', 1, 'NN')}${field('Bottom', 3, 'SS')}
  </div>`;
}

/** The one selected picture that can be cropped now. */
function croppableIn({ selection }: Stage<WireframeScreen>, scene: WireframeScene): string | undefined {
  // Taking two things from the selection is enough to tell one from several. A locked widget
  // cannot be cropped either.
  const [only, other] = selection.things;
  const node = only && scene.nodeOf(only.id);
  return node && !other && !only.isLocked && croppedIn(node, scene.look) ? only.id : undefined;
}

const hasPicture = (scene: WireframeScene, { id, kind = '' }: Thing) => Boolean(scene.nodeOf(id)?.props?.[picProp(kind) ?? '']);

/**
 * Gives shares in the order left, top, right, bottom. With a frame from 0 to 200 and a shown part
 * from 20 to 170, left is 0.1 and right is 0.15. It is empty without a frame, so callers fall back
 * to 0.
 */
function cutOff(scene: WireframeScene, id: string): number[] {
  const node = scene.nodeOf(id);
  const { shown, frame } = (node && croppedIn(node, scene.look)) ?? {};
  if (!shown || !frame) return [];
  const [left, top] = [(shown.x - frame.x) / frame.w, (shown.y - frame.y) / frame.h];
  return [left, top, 1 - left - shown.w / frame.w, 1 - top - shown.h / frame.h];
}

/** The library also has files that are no pictures. */
async function choose({ editor }: QZ_Wireframe_ID, stage: Stage<WireframeScreen>): Promise<void> {
  // The ids are taken before the waiting begins, so the picture goes to the widgets that were
  // selected when the picker opened.
  const { ids } = stage.selection;
  const image = await (await editor.use('imageController'))?.pick('Choose a picture', 'image');
  if (!image) return;
  const src = lastingAddress(image.id);
  // The picture is loaded once before it is stored; a failure becomes undefined and ends in the
  // notice, with the widgets unchanged.
  const picture = await loadPicture(addressNow(src)).catch(() => undefined);
  if (picture) show(stage, ids, src);
  else display_ActionIndicator('This picture cannot be used');
  stage.focus();
}

/** Whole, whatever was cut off from the one before. */
const show = (stage: Stage<WireframeScreen>, ids: readonly string[], src: string | undefined) =>
  void stage.change<typeof wireframeChanges, 'setprops'>('setprops', { ids, props: { src, crop: undefined } });
