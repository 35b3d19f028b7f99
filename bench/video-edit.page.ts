/*
 * Builds a video of 30 scenes, opens it in the editor and waits until the timeline shows all 30
 * small pictures. Only then does it look up the stage and one drawn element, which both measured
 * runs share. One run drags that element through the stage, the other moves the same element by
 * hand. The set-up runs once, when the module loads.
 */
import { encodeDocument } from '#contract/powerups/document.ts';
import type { QZ_VideoMaker_ID } from '#editor/powerups/video/QZ_VideoMaker_ID.ts';
import type { Benchmark } from './benchmark.ts';
import { dragOnStage, moveByHand } from './support/dragging.ts';
import { openEditor, until } from './support/editor.ts';

const things = [
  { type: 'text', text: 'What we have learned this **week**', size: 60, w: 700 },
  { type: 'shape', shape: 'star', fill: '#eab308', w: 200, h: 200 },
  { type: 'icon', icon: 'rocket', w: 160, h: 160 },
  { type: 'line', cap2: 'arrow', w: 300 },
];

/**
 * Twelve things per scene lie in four columns and three rows: index 5 lands at x 60 + 1 * 450 =
 * 510 and y 60 + 1 * 330 = 390. The kinds repeat every four, so s0e1 is a star.
 */
const pages = Array.from({ length: 30 }, (_, scene) => ({
  id: `s${scene}`,
  w: 1920,
  h: 1080,
  dur: 4,
  trans: { fx: 'morph', dur: 0.8 },
  cam: { fx: 'push-in' },
  els: Array.from({ length: 12 }, (_, index) => ({
    id: `s${scene}e${index}`,
    x: 60 + (index % 4) * 450,
    y: 60 + Math.floor(index / 4) * 330,
    ...things[index % things.length],
    anim: { in: { fx: 'rise', at: index * 0.1, dur: 0.6 } },
  })),
}));

const editor = await openEditor();
await editor.show(`<component type="Page" w="0" h="0"><settings></settings><children>
  <component type="QZ_VideoMaker_ID" eid="v" cid="v" x="0" y="0" w="960" h="568"><settings>
    <property name="videoData" type="String">${encodeDocument({ pages })}</property></settings></component></children></component>`);
await editor.whenLoaded(60_000);
const video = editor.page?.childComponents.data[0] as unknown as QZ_VideoMaker_ID;
video.presence.enter();
// The small pictures of the scenes are drawn a few at a time.
await until(() => video.timeline?.element.querySelectorAll('.video-card svg > g').length === 30, 'The timeline is not there');
const stage = video.stage as NonNullable<typeof video.stage>;

const element = video.canvas.elementOf('s0e1') as SVGElement;

/** Dragging one thing in a video of 30 scenes with the timeline open, against writing the same transforms to its group: the slowest frames of each. */
export default {
  limit: 1.3,
  ours() {
    // The selected id belongs to the element that is dragged.
    stage.selection.select(['s0e1']);
    return dragOnStage([element], { x: 30, y: 30 });
  },
  bare: () => moveByHand([element], 2),
} satisfies Benchmark;
