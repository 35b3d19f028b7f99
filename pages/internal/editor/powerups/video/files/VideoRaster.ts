/*
 * Loads what a video document is drawn from, then draws moments of it into canvases, one at a
 * time. `prepare` has to finish first: it embeds fonts and pictures, arranges the pages, opens the
 * recordings and builds the painter. `frame` then sets the picture to a time, moves the recordings
 * along and paints, and the painter calls back for a recording's image and for the box of an
 * element. `release` ends what was opened.
 */
import type { DesignDocument, DesignElement, DesignRect } from '#contract/powerups/design.ts';
import type { ClipElement } from '#contract/powerups/video.ts';
import { drawnBox } from '../../design/drawing/outlines.ts';
import { arrangedPage } from '../../design/drawing/page.ts';
import { images, loadAssets } from '../../design/files/file-maker.ts';
import { fontCss } from '../../design/files/font-css.ts';
import { MovingPicture } from '../MovingPicture.ts';
import { captionBox, captionText } from '../motion/captions.ts';
import { motionPad, placedId } from '../motion/element.ts';
import { videoSize } from '../motion/frame.ts';
import { clipTime, type EventTrack } from '../motion/recordings.ts';
import { fetchTrack } from '../recordings/tracks.ts';
import { Painter } from './Painter.ts';
import type { Recording } from './recording.ts';

/** What all scenes are drawn with, in files that can load nothing. */
export interface Embedded {
  readonly fontCss: string;
  readonly previews: ReadonlyMap<string, string>;
  /** The addresses of pictures that could not be had, and are left out. */
  readonly missing: readonly string[];
}

/**
 * Hidden elements are left out of the font CSS but still go to `loadAssets`, whose result is only
 * waited for. Caption text is added to the font list because it is not among the pages' elements.
 */
export async function embed(document: DesignDocument): Promise<Embedded> {
  const els = document.pages.flatMap((page) => page.els);
  const [css, { map, missing }] = await Promise.all([
    fontCss({ els: [...els.filter(({ hidden }) => !hidden), ...captionText(document)] }),
    images(...document.pages),
    loadAssets({ els }),
  ]);
  return { fontCss: css, previews: map, missing };
}

/** Draws a video at any time into canvases, for one export. */
export class QZ_VideoRaster {
  missing: readonly string[] = [];
  /** How many recordings could not be read. */
  clipErrors = 0;
  fontCss = '';
  /**
   * Open recordings by element id. A clip that failed to open has no entry, so seeking and drawing
   * pass over it.
   */
  private readonly recordings = new Map<string, Recording>();
  private picture: MovingPicture | undefined;
  private painter: Painter | undefined;

  constructor(
    private document: DesignDocument,
    private readonly options: { readonly noClips?: boolean } = {},
  ) {}

  async prepare(progress: (share: number) => void = () => {}): Promise<void> {
    const { options } = this;
    const { fontCss, previews, missing } = await embed(this.document);
    progress(0.5);
    // Texts are as high as this window writes them, now that their fonts are here.
    const document = { ...this.document, pages: this.document.pages.map(arrangedPage) };
    // `frame` must show the same arranged pages from which the boxes below are measured.
    this.document = document;
    const clips = options.noClips ? [] : document.pages.flatMap(({ els }) => els.filter(isPlayed));
    const tracks = new Map<string, EventTrack>();
    let done = 0;
    for (const clip of clips) {
      await this.open(clip, tracks);
      // Loading counts as the first half. With four clips the steps are 0.625, 0.75, 0.875 and 1.
      progress(0.5 + (0.5 * ++done) / clips.length);
    }
    this.missing = missing;
    this.fontCss = fontCss;
    const hasVideos = clips.length > 0 && 'empty';
    this.picture = new MovingPicture(undefined, { previews, placeholders: false, hasVideos, tracks });
    const { prefix } = this.picture;
    // The keys must be the ids that the picture gives its placed elements, so the picture, with
    // its prefix, has to exist before this map.
    const boxes = new Map(
      document.pages.flatMap(({ els }, i) => els.map((element) => [placedId(`${prefix}${i}-m`, element.id), boxOf(element)] as const)),
    );
    const { w, h } = videoSize(document);
    boxes.set(`${prefix}-oc`, captionBox(w, h));
    this.painter = new Painter({
      picture: this.picture,
      fontCss,
      boxOf: (id) => boxes.get(id),
      drawRecording: (id, pen, place) => this.drawRecording(id, pen, place),
    });
    progress(1);
  }

  /** Draws the video at a time over all of the canvas, which is the same for all. */
  async frame(canvas: OffscreenCanvas, t: number): Promise<void> {
    const { document, picture, painter, recordings } = this;
    const pen = canvas.getContext('2d');
    if (!picture || !painter || !pen) throw new Error('draw');
    // The order matters: `show` tells which scenes are visible and their local time, the seeks set
    // each recording's current sample, and only then may `paint` ask for those samples.
    const { scenes } = picture.show(document, t);
    for (const { i, moment } of scenes) {
      for (const clip of document.pages[i]?.els.filter(isPlayed) ?? []) await recordings.get(clip.id)?.seek(clipTime(clip, moment.lt));
    }
    await painter.paint(pen, { x: 0, y: 0, ...videoSize(document) });
  }

  release(): void {
    this.painter?.release();
    // Nobody waits for the recordings to end. This also works where `prepare` failed halfway, as
    // whatever was opened by then is in the map.
    for (const recording of this.recordings.values()) void recording.end();
    this.recordings.clear();
  }

  private async open({ id, src, events }: ClipElement, tracks: Map<string, EventTrack>): Promise<void> {
    try {
      const { Recording } = await import('./recording.ts');
      this.recordings.set(id, await Recording.open(src ?? ''));
    } catch (error) {
      console.warn(error);
      // A recording that cannot be read does not stop `prepare`; the caller learns of it from this
      // count.
      this.clipErrors++;
    }
    const track = events && (await fetchTrack(events));
    // Tracks are kept by their address, not by clip, so clips with the same events share one
    // entry.
    if (track) tracks.set(events, track);
  }

  private drawRecording(id: string, pen: OffscreenCanvasRenderingContext2D, { x, y, w, h }: DesignRect): void {
    const sample = this.recordings.get(id)?.sample;
    if (!sample) return;
    // The smaller ratio fits the whole sample without distortion, and the rest is split evenly. A
    // 1920 × 1080 sample in a 640 × 640 place becomes 640 × 360, moved down by 140.
    const fit = Math.min(w / sample.displayWidth, h / sample.displayHeight);
    const [width, height] = [sample.displayWidth * fit, sample.displayHeight * fit];
    sample.draw(pen, x + (w - width) / 2, y + (h - height) / 2, width, height);
  }
}

const isPlayed = (element: DesignElement): element is ClipElement => element.type === 'clip' && !element.hidden && Boolean(element.src);

/** The box in which all of an element is drawn in its scene, also while it comes in. */
export function boxOf(element: DesignElement): DesignRect {
  const { x, y, w, h, rot = 0, shadow } = element;
  const pad = motionPad(element);
  const turn = (rot * Math.PI) / 180;
  const [cos, sin] = [Math.abs(Math.cos(turn)), Math.abs(Math.sin(turn))];
  const [across, down] = [w + 2 * pad.x, h + 2 * pad.y];
  // How far the drawing reaches past one side: half of the extra width, plus the larger shadow
  // offset and one and a half times its blur. It is taken as equal on all sides, so it can be
  // added after turning.
  const drawn = (drawnBox(element).w - w) / 2 + (shadow ? Math.max(Math.abs(shadow.x), Math.abs(shadow.y)) + shadow.blur * 1.5 : 0);
  const margin = Math.max(Math.max(w, h) * 0.12 + 40, drawn);
  // Half the upright box around the turned rectangle. At 90 degrees cos is 0 and sin is 1, so
  // `across` and `down` swap.
  const [halfWidth, halfHeight] = [(across * cos + down * sin) / 2 + margin, (across * sin + down * cos) / 2 + margin];
  const [left, top] = [x + w / 2 - halfWidth, y + h / 2 - halfHeight].map((value) => Math.floor(rounded(value)));
  // Without `rounded`, a width of 204.00000000003 would become 205.
  return { x: left as number, y: top as number, w: Math.ceil(rounded(2 * halfWidth)), h: Math.ceil(rounded(2 * halfHeight)) };
}

/** A number without its last digits, in which sines are off. */
const rounded = (value: number) => Math.round(value * 1e6) / 1e6;
