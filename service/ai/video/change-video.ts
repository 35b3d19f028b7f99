import type { DesignPage } from '#contract/powerups/design.ts';
import { readVideo, sceneDur, secondsToSay } from '#contract/powerups/video.ts';
import { addText, type Text } from '../page-texts.ts';
import type { Lines } from '../writer.ts';
import { coloursFor } from './colours.ts';
import { isFigure, type SceneDraft, tidyScene } from './scene-draft.ts';
import { asSentences, coloursIn, headingIn, lineOf, plainText, readLine, type SceneWords, textsOf } from './scene-lines.ts';
import { replacedFigure, scenesMeant } from './what-is-meant.ts';

/** The video with these lines. What they do not speak of stays as its people have made it. `wish` is what the user has said. */
export function changeVideo({ title, lines }: Lines, present: unknown, wish = ''): Record<string, unknown> {
  const { pages: before, ...video } = readVideo(structuredClone(present));
  const [first] = before;
  const oldLines = new Map(before.map((scene, index) => [scene.id, lineOf(scene, index)]));
  const known = new Set(oldLines.values());
  const headings = new Set([...known].map(headingIn));
  const scenes = scenesMeant(lines, before, wish);
  const replace = replacedFigure(scenes, oldLines, wish);
  const pages = scenes.flatMap(({ text, of }): (DesignPage | SceneDraft)[] => {
    const line = replace(text || (oldLines.get(String(of)) ?? ''));
    const scene = before.find(({ id }) => id === of);
    // A small model that is to write more may write the same again.
    if (!scene) return headings.has(headingIn(line)) ? [] : [newScene(readLine(line))];
    // What stands in another scene was meant for that one.
    if (!known.has(line)) changeScene(scene, readLine(line));
    return [scene];
  });
  const colours = coloursIn(lines);
  const repaint = first && colours && coloursFor(colours, first);
  return { generateddesign: JSON.stringify({ ...video, title: replace(title), pages, ...(repaint && { repaint }) }), modify: true };
}

function newScene({ texts: [first = '', ...texts], say: told }: SceneWords): SceneDraft {
  // Whole sentences are meant to be heard.
  const say = asSentences(told ?? texts.findLast((text) => /\s.*[.!?]$/.test(text)) ?? '');
  const [heading = '', ...more] = first.length > 48 ? first.split(/\s*: /) : [first];
  const lines = [...more, ...texts.filter((text) => text !== say)];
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
  if (say !== undefined && say !== scene.vo?.text) changeVoice(scene, say);
}

function changeVoice(scene: DesignPage, say: string): void {
  if (!say) {
    delete scene.vo;
    return;
  }
  scene.vo = { at: 0.3, ...scene.vo, text: say };
  scene.dur = Math.max(sceneDur(scene), secondsToSay(say));
}
