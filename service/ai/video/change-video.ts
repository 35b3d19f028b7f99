import type { DesignPage } from '#contract/powerups/design.ts';
import { readVideo, sceneDur, secondsToSay } from '#contract/powerups/video.ts';
import { addText, type Text } from '../page-texts.ts';
import type { Lines } from '../writer.ts';
import { colourName, coloursFor } from './colours.ts';
import { isFigure, type SceneDraft, tidyScene } from './scene-draft.ts';
import { asSentences, beforeColours, isOfColours, lineOf, plainText, readLine, type SceneWords, textsOf } from './scene-lines.ts';

/** The video with these lines. What they do not speak of stays as its people have made it. */
export function changeVideo({ title, lines }: Lines, present: unknown): Record<string, unknown> {
  const { pages: before, ...video } = readVideo(structuredClone(present));
  const [first] = before;
  const oldLines = new Map(before.map((scene, index) => [scene.id, lineOf(scene, index)]));
  const pages = lines
    .filter((line) => !isOfColours(line))
    .map(({ text, of }): DesignPage | SceneDraft => {
      const scene = before.find(({ id }) => id === of);
      if (!scene) return newScene(readLine(text));
      if (text !== oldLines.get(scene.id)) changeScene(scene, readLine(text));
      return scene;
    });
  const colours = lines.find(isOfColours)?.text.slice(beforeColours.length);
  const repaint = first && colours && colours !== colourName(first) && coloursFor(colours, first);
  return { generateddesign: JSON.stringify({ ...video, title, pages, ...(repaint && { repaint }) }), modify: true };
}

function newScene({ texts: [first = '', ...texts], say: told }: SceneWords): SceneDraft {
  const say = asSentences(told);
  const [heading = '', ...more] = first.length > 48 ? first.split(/\s*: /) : [first];
  const lines = [...more, ...texts];
  return tidyScene({ layout: isFigure(heading) ? 'number' : 'picture', heading, lines, say, thing: heading });
}

/** Texts keep their places and looks, as far as there are any. */
function changeScene(scene: DesignPage, { texts, say }: SceneWords): void {
  const before = textsOf(scene);
  const gone = new Set(before.slice(texts.length));
  scene.els = scene.els.filter((element) => !gone.has(element as Text));
  let last: Text | undefined;
  for (const [index, text] of texts.entries()) {
    const known = before[index];
    if (known && plainText(known) !== text) known.text = text;
    last = known ?? addText(scene, text, last);
  }
  if (say !== (scene.vo?.text ?? '')) changeVoice(scene, say);
}

function changeVoice(scene: DesignPage, say: string): void {
  if (!say) {
    delete scene.vo;
    return;
  }
  scene.vo = { at: 0.3, ...scene.vo, text: say };
  scene.dur = Math.max(sceneDur(scene), secondsToSay(say));
}
