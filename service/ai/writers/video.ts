import { video } from '#contract/ai/video.ts';
import { codeIn } from '../code-in.ts';
import { illustrationFor } from '../illustration-for.ts';
import { mapIn } from '../map-in.ts';
import { pricesIn } from '../prices-in.ts';
import { changeVideo } from '../video/change-video.ts';
import { lookOf } from '../video/colours.ts';
import { type SceneDraft, tidyScene } from '../video/scene-draft.ts';
import { linesOf } from '../video/scene-lines.ts';
import { writer } from '../writer.ts';

/** A new video is described, and the window arranges it. In a present one each scene is a line, and all but its words stays untouched. */
export default writer({
  asked: ['QZ_VideoMaker_ID'],
  answers: video,
  reply({ title, colours, music, opening, scenes: told, end }, { data, brand, words = '' }) {
    const { w, h } = Object(data.page);
    const isSilent = data.enableSound === false;
    // The name of something, and what it does.
    const [heading = title, ...more] = title.length > 30 ? title.split(': ') : [title];
    const described: SceneDraft[] = [
      { ...opening, heading, layout: 'title', lines: more.length > 0 ? more : [opening.line] },
      ...withoutRepeated(told, title),
      { ...end, layout: 'end', lines: [end.line] },
    ];
    const said = String(data.userPrompt ?? words);
    const scenes = withDrawn(withPrices(described.map(tidyScene), title, pricesIn(said)), codeIn(said), mapIn(said));
    const made = { title, w, h, look: lookOf(colours, brand), scenes, ...(!isSilent && { music }) };
    return { generateddesign: JSON.stringify(made), ...(isSilent && { isSilent }) };
  },
  async finish({ generateddesign, ...reply }) {
    const made = JSON.parse(String(generateddesign));
    await illustrate(made.scenes ?? made.pages);
    return { ...reply, generateddesign: JSON.stringify(made) };
  },
  changes: { as: 'lines', read: linesOf, write: changeVideo },
});

/** A small model forgets the prices that it was told: they get a scene before the end, unless another one lists some. */
function withPrices(scenes: readonly SceneDraft[], heading: string, lines: readonly string[]): SceneDraft[] {
  const isTold = scenes.some((scene) => scene.lines.filter((line) => /\d\s?[€$£]|[€$£]\s?\d/.test(line)).length > 1);
  if (lines.length === 0 || isTold) return [...scenes];
  const say = `${lines.join(', ').replaceAll(':', '')}.`;
  return [...scenes.slice(0, -1), { layout: 'points', heading, lines, say }, ...scenes.slice(-1)];
}

/** What the words of the user ask for and no model writes: a code at the end, and a map in the first scene that can show one. */
function withDrawn(scenes: readonly SceneDraft[], code: SceneDraft['code'], map: SceneDraft['map']): SceneDraft[] {
  const shows = Math.max(
    0,
    scenes.findIndex(({ layout }) => layout === 'picture' || layout === 'points'),
  );
  return scenes.map((scene, index) => {
    if (map && index === shows) return { ...scene, photo: undefined, thing: undefined, map };
    return scene.layout === 'end' ? { ...scene, code } : scene;
  });
}

/** A small model that knows no end tells the same again. */
function withoutRepeated<Scene extends { readonly heading: string }>(scenes: readonly Scene[], title: string): Scene[] {
  const told = new Set([title]);
  return scenes.filter(({ heading }) => told.size < told.add(heading).size);
}

/** A scene as it stands in a video, or as it was only described. */
interface Illustrated {
  readonly els?: readonly { readonly src?: string }[];
  readonly heading: string;
  thing?: string;
  picture?: object;
}

/** Gives each new scene an illustration that no other one shows, if one fits its thing or its heading. */
async function illustrate(scenes: readonly Illustrated[]): Promise<void> {
  const shown = new Set(scenes.flatMap(({ els = [] }) => els.flatMap(({ src }) => src ?? [])));
  for (const scene of scenes) {
    const { thing, heading } = scene;
    if (thing === undefined) continue;
    delete scene.thing;
    const src = (await illustrationFor(thing, shown)) ?? (await illustrationFor(heading, shown));
    if (!src) continue;
    scene.picture = { src, isDrawing: true };
    shown.add(src);
  }
}
