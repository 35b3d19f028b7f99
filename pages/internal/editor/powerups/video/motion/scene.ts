/*
 * Draws the background and the elements of a scene separately, then nests both in a camera group.
 * One pen goes through the whole drawing and gathers what moves, so the result holds the markup of
 * one moment and the functions that lead to others.
 */
import type { DesignPage } from '#contract/powerups/design.ts';
import { arrangedPage, type PageDrawingOptions, pageInner } from '../../design/drawing/page.ts';
import { camAt, camTransform } from './camera.ts';
import type { Screens } from './draw-recording.ts';
import { drawMoving, type SceneMoment } from './element.ts';
import { MotionPen, type Moving, number } from './parts.ts';
import { wholesOf } from './state.ts';

export type SceneOptions = Pick<PageDrawingOptions, 'prefix' | 'previews' | 'placeholders'> & Screens;

/** A scene at one moment, with all that moves it to any other. */
export function drawScene(scene: DesignPage, moment: SceneMoment, options: SceneOptions = {}): Moving<SceneMoment> {
  const { prefix = 'v', previews, placeholders } = options;
  // A `placeholders` of false is still passed on; only undefined is left out.
  const shown = { ...(previews && { previews }), ...(placeholders !== undefined && { placeholders }) };
  const pen = new MotionPen<SceneMoment>(`${prefix}-m`, moment);
  // Texts are as high as they are written.
  const { bgImg, ...page } = arrangedPage(scene);
  // The ground has the background without elements, and the body the reverse, so neither is
  // painted twice and `bgOp` fades the ground alone. Its own prefix, "vg" beside "v", keeps their
  // ids apart.
  const ground = pageInner({ ...scene, els: [] }, { ...shown, prefix: `${prefix}g` });
  const whole = wholesOf(page.els);
  const body = pageInner(
    { ...page, bg: 'none' },
    { ...shown, prefix, wrap: (element, draw, drawing) => drawMoving(element, draw, drawing, pen, options, whole(element)) },
  );
  // A moment's own `cam` wins over the scene's, and 'none' turns both off.
  const cameraAt = ({ cam, lt, dur }: SceneMoment) => (cam === 'none' ? undefined : (cam ?? camAt(scene, lt, dur)));
  return pen.done(
    pen.group(
      'cam',
      (m) => ({ transform: camTransform(cameraAt(m)) }),
      pen.group('bg', ({ bgOp = 1 }) => ({ opacity: number(bgOp) }), ground),
      body,
    ),
  );
}
