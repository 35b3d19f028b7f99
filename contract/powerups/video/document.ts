import { cleanDoc, type DesignDocument, type DesignPage } from '../design/document.ts';
import { resizePage } from '../design/resizing.ts';

/** How long a scene plays that says nothing, and how long a whole video can be, in seconds. */
export const DEFAULT_DUR = 4;
export const MAX_TOTAL = 600;

/** Reads any value as a video. All scenes have the size of the first: somebody may have added one while others gave the video another. */
export function readVideo(value: unknown): DesignDocument {
  const document = cleanDoc(value);
  const [first, ...others] = document.pages;
  for (const scene of others) if (first && (scene.w !== first.w || scene.h !== first.h)) resizePage(scene, first.w, first.h);
  return { ...document, video: document.video ?? { fps: 30 } };
}

/** The seconds that a scene plays, before the end of the whole video cuts it. */
export const sceneDur = ({ dur }: Pick<DesignPage, 'dur'>): number => dur ?? DEFAULT_DUR;

/** Whether the scene plays a recording: such a scene has no camera move, and is drawn around it. */
export const hasRecording = ({ els }: Pick<DesignPage, 'els'>): boolean => els.some(({ type }) => type === 'clip');
