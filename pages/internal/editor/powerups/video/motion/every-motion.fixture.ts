/*
 * Builds one video document that puts the names listed in ANIM to work together, and loads what
 * drawing it takes. The entrances are dealt in turn onto a few sample things, and each page takes
 * two of them, so they all appear only while there is at least one transition for every two
 * entrances. Tests await loadNeeds before they draw, as icons and fonts arrive later.
 */
import { ANIM, type DesignDocument } from '#contract/powerups/design.ts';
import { readVideo } from '#contract/powerups/video.ts';
import { getIcons } from '../../design/drawing/icons.ts';
import { fontSpecs, whenFonts } from '../../design/drawing/text/fonts.ts';
import { captionText } from './captions.ts';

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
  // The shorter lists start again at their end, so each entrance gets a partner whatever the
  // lengths are.
  const [emph, out] = [ANIM.emph[index % ANIM.emph.length], ANIM.exit[index % ANIM.exit.length]];
  // Entrances start at 0.1, 0.25, 0.4 or 0.55 seconds. The latest is done at 1.15, before a
  // leaving of 0.4 seconds begins in a page of 1.9.
  const anim = { in: { fx, at: 0.1 + (index % 4) * 0.15, dur: 0.6, ease: ANIM.ease[index % 4] }, emph: { fx: emph, dur: 0.8 } };
  return { id: `e${index}`, ...things[index % things.length], anim: { ...anim, out: { fx: out, dur: 0.4 } } };
});

/** A video with all that can move, in every way, for tests. */
export const everyMotionVideo: DesignDocument = readVideo({
  video: { fps: 30, captions: true, capStyle: 'highlight' },
  pages: ANIM.trans.map((fx, index) => ({
    id: `s${index}`,
    w,
    h,
    dur: 1.9,
    bg: ['#ffffff', '#0d1017', '#fde68a'][index % 3],
    trans: { fx, dur: 0.7 },
    vo: {
      src: 'https://a.example/voice.mp3',
      dur: 1.5,
      text: 'Up it goes',
      words: ['Up', 'it', 'goes'].map((word, at) => [at / 2, at / 2 + 0.4, word]),
    },
    cam: { fx: ['push-in', 'push-out', 'pan-left', 'pan-right'][index % 4], amt: 2 },
    els: [...moving.slice(index * 2, index * 2 + 2), { ...things[1], id: 'a', x: 20 + index * 35, y: 160, w: 60 + index * 3, h: 60 }],
  })),
});

export async function loadNeeds(): Promise<void> {
  // Captions are no elements of a page, so their text is added for its fonts to load too.
  const els = [...everyMotionVideo.pages.flatMap((page) => page.els), ...captionText(everyMotionVideo)];
  await Promise.all([getIcons(), whenFonts(fontSpecs({ els }), 60_000)]);
}
