import pixelmatch from 'pixelmatch';
import { page as screen } from 'vitest/browser';
import { ANIM, type DesignDocument } from '../../../../../../../contract/powerups/design.ts';
import { readVideo } from '../../../../../../../contract/powerups/video.ts';
import { getIcons } from '../../design/drawing/icons.ts';
import { fontSpecs, whenFonts } from '../../design/drawing/text/fonts.ts';
import { MovingPicture } from '../MovingPicture.ts';
import { total } from './scenes.ts';

export const [w, h]: readonly [number, number] = [480, 270];

/** One thing of each type that an entrance can bring. */
const things = [
  { type: 'text', text: 'Sales grew by **1,250** units', size: 30, x: 20, y: 20, w: 260 },
  { type: 'shape', shape: 'star', fill: '#f97316', stroke: '#111418', sw: 4, x: 300, y: 20, w: 90, h: 90, rot: 20 },
  { type: 'line', x: 20, y: 130, w: 200, sw: 5, cap2: 'arrow', dash: 'dashed', color: '#1c7ce2' },
  { type: 'icon', icon: 'rocket', x: 400, y: 130, w: 60, h: 60, color: '#8b5cf6' },
  { type: 'chart', kind: 'column', x: 240, y: 140, w: 140, h: 110, data: [3, 8, 5].map((value) => ({ label: `${value}`, value })) },
];

/** Every entrance on something else, with every way of staying and leaving. */
const moving = ANIM.enter.map((fx, index) => {
  const [emph, out] = [ANIM.emph[index % ANIM.emph.length], ANIM.exit[index % ANIM.exit.length]];
  const anim = { in: { fx, at: 0.1 + (index % 4) * 0.15, dur: 0.6, ease: ANIM.ease[index % 4] }, emph: { fx: emph, dur: 0.8 } };
  return { id: `e${index}`, ...things[index % things.length], anim: { ...anim, out: { fx: out, dur: 0.4 } } };
});

/** Only for tests: all that can move, in every way. */
export const video: DesignDocument = readVideo({
  pages: ANIM.trans.map((fx, index) => ({
    ...{ id: `s${index}`, w, h, dur: 1.9, bg: ['#ffffff', '#0d1017', '#fde68a'][index % 3], trans: { fx, dur: 0.7 } },
    cam: { fx: ['push-in', 'push-out', 'pan-left', 'pan-right'][index % 4], amt: 2 },
    els: [...moving.slice(index * 2, index * 2 + 2), { ...things[1], id: 'a', x: 20 + index * 35, y: 160, w: 60 + index * 3, h: 60 }],
  })),
});

export async function loadNeeds(): Promise<void> {
  await Promise.all([getIcons(), whenFonts(fontSpecs({ els: video.pages.flatMap(({ els }) => els) }), 5000)]);
}

/** What the two halves of an element show. The window of a test may be drawn smaller than it is. */
async function halvesOf(element: HTMLElement): Promise<[ImageData, ImageData]> {
  const base64 = await screen.screenshot({ element, save: false });
  const picture = Object.assign(new Image(), { src: `data:image/png;base64,${base64}` });
  await picture.decode();
  const [width, height] = [picture.width / 2, picture.height];
  const pen = new OffscreenCanvas(2 * width, height).getContext('2d') as OffscreenCanvasRenderingContext2D;
  pen.drawImage(picture, 0, 0);
  return [pen.getImageData(0, 0, width, height), pen.getImageData(width, 0, width, height)];
}

/** Shows the video beside the preview at random times. Answers the times at which they differ, with the percentage of the pixels that do. */
export async function differencesFrom(own: Element, limit: number, seek: (time: number) => unknown): Promise<Record<string, number>> {
  const holder = document.createElement('div');
  holder.style.cssText = `position:fixed;inset:0 auto auto 0;display:flex;width:${2 * w}px;height:${h}px;background:#fff`;
  const picture = new MovingPicture();
  Object.assign(picture.svg.style, { width: `${w}px`, height: `${h}px` });
  holder.append(own, picture.svg);
  document.body.append(holder);
  const different: Record<string, number> = {};
  const length = total(video);
  for (let index = 0; index < 57; index++) {
    const time = ((index + Math.random()) * length) / 57;
    await seek(time);
    picture.show(video, time);
    const [one, other] = await halvesOf(holder);
    const share = pixelmatch(one.data, other.data, undefined, one.width, one.height, { threshold: 0.15 }) / (one.width * one.height);
    if (share > limit) different[time.toFixed(3)] = Math.round(share * 1e4) / 100;
  }
  holder.remove();
  return different;
}
