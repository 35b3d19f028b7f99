/*
 * Draws a video's scenes as labelled stills and joins them into JPEG sheets, with a note that says
 * how to read them. `contactSheet` picks the scenes, asks `sheetTimes` for three moments of each,
 * and has one raster draw them in turn into a single small canvas. `Sheet` copies that canvas into
 * its grid before the next frame is drawn over it. The raster is released whether the work
 * succeeds, fails or is aborted.
 */
import { otherWork } from '#common/utils/other-work.ts';
import type { DesignDocument, DesignPage } from '#contract/powerups/design.ts';
import type { Looks } from '#editor/generating/looks.ts';
import { videoSize } from '../motion/frame.ts';
import { type PlayedScene, scenes } from '../motion/scenes.ts';
import { QZ_VideoRaster } from './VideoRaster.ts';

export interface SheetTime {
  /** Seconds into the video. */
  readonly t: number;
  readonly label: 'arriving' | 'settled' | 'leaving';
}

/** An agent reads no more, and no larger ones. */
const [mostScenes, inPicture] = [16, 4];
/** In pixels: the longer side of a frame, and what lies between two of them. */
const [side, gap, line] = [400, 12, 20];

const note = [
  'Contact sheet of the video as drawn: each row is one scene, shown arriving, settled and leaving, ',
  'with the frame edge outlined. Judge the layout on the settled frames: an arriving frame is mid transition, ',
  'so elements crossing or overlapping there is the motion, not a fault. Check for words cut off at the edge or by another element, ',
  'elements overlapping by mistake, text hard to read on its ground, empty or near identical scenes, ',
  'and anything that does not match what you meant to make.',
].join('');

/** The times at which a scene is worth looking at. */
export function sheetTimes({ els }: Pick<DesignPage, 'els'>, { t0, dur, trans }: Omit<PlayedScene, 'i' | 'keep'>): SheetTime[] {
  // The times at which entrance animations end, counted from the start of the scene.
  const ends = els.flatMap(({ anim }) => (anim?.in ? anim.in.at + anim.in.dur : []));
  // Just after the last entrance or the transition, but still inside the scene. With `dur` 5, a
  // transition of 1 and an entrance ending at 1.5, this is 1.55; `arriving` is then 0.5 and
  // `leaving` 4.9, each moved on by `t0`.
  const settled = Math.min(Math.max(0, trans?.dur ?? 0, ...ends) + 0.05, dur - 0.05);
  const arriving = trans ? trans.dur / 2 : Math.min(0.4, settled / 2);
  return [
    { t: t0 + Math.max(0, Math.min(arriving, dur - 0.05)), label: 'arriving' },
    { t: t0 + Math.max(0, settled), label: 'settled' },
    { t: t0 + Math.max(0, dur - 0.1), label: 'leaving' },
  ];
}

/** Pictures by which an agent judges what it has made: a row for each scene. */
export async function contactSheet(document: DesignDocument, signal: AbortSignal): Promise<Looks> {
  const { w, h } = videoSize(document);
  const scale = Math.min(1, side / Math.max(w, h));
  // A 1920 × 1080 video gives 400 × 225, and small videos are not enlarged. The minimum of 1
  // matters for very long shapes, as a canvas without width or height cannot be drawn onto
  // another.
  const frame = new OffscreenCanvas(Math.max(1, Math.round(w * scale)), Math.max(1, Math.round(h * scale)));
  const raster = new QZ_VideoRaster(document);
  const played = scenes(document).filter(({ dur }) => dur > 0);
  const shown = played.slice(0, mostScenes);
  const images: Looks['images'][number][] = [];
  try {
    await raster.prepare();
    for (let first = 0; first < shown.length; first += inPicture) {
      // The last sheet has only the rows it needs: six scenes make one of four rows and one of
      // two.
      const sheet = new Sheet(frame, Math.min(inPicture, shown.length - first));
      for (const [row, scene] of shown.slice(first, first + inPicture).entries()) {
        for (const [column, { t, label }] of sheetTimes(document.pages[scene.i] as DesignPage, scene).entries()) {
          await raster.frame(frame, t);
          // The number is the page's place in the document, so it skips scenes without a duration.
          sheet.put(row, column, `Scene ${scene.i + 1}, ${label}`);
          await otherWork();
          // Checked after each frame, so an abort ends the work with the signal's reason and
          // returns no partial result.
          signal.throwIfAborted();
        }
      }
      images.push({ mime: 'image/jpeg', data: await sheet.read() });
    }
  } finally {
    raster.release();
  }
  // Still readable after `release`, which leaves both of these as they are.
  const missing = raster.missing.length + raster.clipErrors;
  const partly = shown.length < played.length ? ` Only the first ${shown.length} of ${played.length} scenes are shown.` : '';
  const lacking = missing
    ? ` ${missing} picture(s) or clip(s) were not loaded yet and are left out of these frames; that is not a fault.`
    : '';
  return { images, note: note + partly + lacking };
}

/** Frames in rows of three, each with its edge and its name. */
class Sheet {
  private readonly canvas: OffscreenCanvas;
  private readonly pen: OffscreenCanvasRenderingContext2D;

  constructor(
    private readonly frame: OffscreenCanvas,
    rows: number,
  ) {
    // For frames of 400 × 225 and four rows this is 1248 × 1040: a gap before each frame and one
    // after the last.
    this.canvas = new OffscreenCanvas(3 * (frame.width + gap) + gap, rows * (frame.height + line + gap) + gap);
    this.pen = this.canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
    Object.assign(this.pen, { fillStyle: '#ffffff', strokeStyle: '#475569', font: '13px Inter, sans-serif', textBaseline: 'top' });
    // JPEG has no transparency, so the ground is filled first; the fill colour then changes for
    // the names.
    this.pen.fillRect(0, 0, this.canvas.width, this.canvas.height);
    this.pen.fillStyle = '#111418';
  }

  put(row: number, column: number, name: string): void {
    const { frame, pen } = this;
    const [x, y] = [gap + column * (frame.width + gap), gap + row * (frame.height + line + gap)];
    pen.fillText(name, x, y);
    pen.drawImage(frame, x, y + line);
    // The half pixel puts the one-pixel line just outside the frame, sharp and covering none of
    // its picture.
    pen.strokeRect(x - 0.5, y + line - 0.5, frame.width + 1, frame.height + 1);
  }

  async read(): Promise<string> {
    const picture = await this.canvas.convertToBlob({ type: 'image/jpeg', quality: 0.85 });
    return new Uint8Array(await picture.arrayBuffer()).toBase64();
  }
}
