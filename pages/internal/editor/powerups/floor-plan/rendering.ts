import type { FloorPlan } from '#contract/powerups/floor-plan.ts';
import { raster } from '../design/files/file-maker.ts';
import { planPicture } from './drawing/plan-svg.ts';
import { loadArtwork } from './stamp-library.ts';

/** The longest side of a large snapshot, in pixels. */
const SNAPSHOT_MAX = 1600;

/** A small plan is enlarged; a large one is made smaller, but never below half its size. */
export function snapshotScale(width: number, height: number): number {
  const scale = Math.min(SNAPSHOT_MAX / Math.max(width, height), 2.5);
  return Math.max(scale, 0.5);
}

/** The plan as the AI sees it, always in the same theme. */
export async function drawSnapshot(plan: FloorPlan | undefined, units: string, font: string, showLabels: boolean): Promise<Blob> {
  if (!plan?.rooms.length) throw new Error('Add at least one room to the plan first.');
  const look = { theme: 'soft', showDims: false, units, fontScale: 'm', font };
  const { svg, width, height } = planPicture(plan, { ...look, artwork: await loadArtwork(plan), noLabels: !showLabels });
  const scale = snapshotScale(width, height);
  return raster(svg, Math.round(width * scale), Math.round(height * scale), 'image/png').catch(() => {
    throw new Error('The plan picture could not be drawn.');
  });
}
