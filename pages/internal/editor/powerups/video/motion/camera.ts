import { clamp } from '#contract/clamp.ts';
import type { DesignDocument, DesignPage } from '#contract/powerups/design.ts';
import { hasRecording } from '#contract/powerups/video.ts';
import { scaled, translated } from './parts.ts';
import type { Located } from './scenes.ts';

/** The picture is scaled about the middle of the page, and then moved. */
export interface CameraPose {
  readonly k: number;
  readonly tx: number;
  readonly ty: number;
  readonly cx: number;
  readonly cy: number;
}

/** The pose of a scene's camera. A scene with a recording has none. */
export function camAt(scene: DesignPage, lt: number, dur: number): CameraPose | undefined {
  const { cam, w } = scene;
  if (!cam || hasRecording(scene)) return undefined;
  const progress = clamp(lt / Math.max(0.5, dur), 0, 1);
  const depth = 0.08 * clamp(cam.amt || 1, 0.2, 2);
  const reach = w * depth * 0.45 * (1 - 2 * progress);
  const poses: Readonly<Record<string, Partial<CameraPose>>> = {
    'push-in': { k: 1 + depth * progress },
    'push-out': { k: 1 + depth * (1 - progress) },
    'pan-left': { k: 1 + depth, tx: reach },
    'pan-right': { k: 1 + depth, tx: -reach },
  };
  return { ...atRest(scene), ...poses[cam.fx] };
}

/**
 * The one camera of two scenes while one leads into the other: it leaves the first at the speed of its move, and meets that of the second.
 * "none" stands still; nothing when each scene has its own.
 */
export function camFlow({ pages }: Pick<DesignDocument, 'pages'>, at: Located | undefined): CameraPose | 'none' | undefined {
  const scene = at && pages[at.i];
  if (!scene || hasRecording(scene)) return undefined;
  if (!at.from) return camAt(scene, at.lt, at.dur) ?? 'none';
  const before = pages[at.from.i];
  if (!before || hasRecording(before)) return undefined;
  if (!before.cam && !scene.cam) return 'none';
  const [length, h] = [Math.max(0.05, at.from.d), 0.05];
  const start = camAt(before, at.from.dur, at.from.dur) ?? atRest(before);
  const startBefore = camAt(before, at.from.dur - h, at.from.dur) ?? start;
  const end = camAt(scene, length, at.dur) ?? atRest(scene);
  const endAfter = camAt(scene, length + h, at.dur) ?? end;
  const s = clamp(at.lt / length, 0, 1);
  const along = (name: 'k' | 'tx' | 'ty') => {
    const [out, into] = [(start[name] - startBefore[name]) / h, (endAfter[name] - end[name]) / h];
    return (
      (2 * s ** 3 - 3 * s ** 2 + 1) * start[name] +
      (s ** 3 - 2 * s ** 2 + s) * length * out +
      (3 * s ** 2 - 2 * s ** 3) * end[name] +
      (s ** 3 - s ** 2) * length * into
    );
  };
  const { cx, cy } = atRest(scene);
  const k = Math.max(1, along('k'));
  const within = (offset: number, centre: number) => clamp(offset, -(k - 1) * centre, (k - 1) * centre);
  return { k, tx: within(along('tx'), cx), ty: within(along('ty'), cy), cx, cy };
}

/** The transform of a scene for a pose of its camera; without a pose the camera stands still. */
export function camTransform({ k, tx, ty, cx, cy }: CameraPose = { k: 1, tx: 0, ty: 0, cx: 0, cy: 0 }): string {
  return `${translated(tx + cx * (1 - k), ty + cy * (1 - k))} ${scaled(k)}`;
}

const atRest = ({ w, h }: Pick<DesignPage, 'w' | 'h'>): CameraPose => ({ k: 1, tx: 0, ty: 0, cx: w / 2, cy: h / 2 });
