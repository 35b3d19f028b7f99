import type { DesignPage } from '#contract/powerups/design.ts';
import { type DescribedScene, lookOfScene, readVideo, sceneDur, sceneLayouts, secondsToSay } from '#contract/powerups/video.ts';
import { addText, isChangeableText, type TextElement } from '../layouts/page-texts.ts';
import { lineOfAll } from '../lines/lines.ts';
import { cellsIn, marked, unmarked } from '../lines/parts.ts';
import { colourIn } from '../pictures/colour-in.ts';
import type { ContentLine, ContentLines } from '../writer.ts';

// A model changes a video by its lines. Each scene has one, "Cake | From 3 pm | say: Come and have a piece!": what one reads, and what the
// narrator says. The last line has the colour of the ground, and what stands out on it.

const colours = lineOfAll('Colours: ');
const say = 'say: ';

export const aboutScenes = `Behind what one reads in a scene, with "|" between its texts, "say: …" is what the narrator says, and "ground: #…" the colour of that scene alone. A new one can also have "layout: …", one of ${sceneLayouts.join(', ')}, and "photo: …" for what a photo there shows. The last line has the colour of the ground and that of what stands out on it.`;

const coloursOf = (scene: DesignPage) => {
  const { ground, accent } = lookOfScene(scene);
  return `${ground} ${accent}`;
};

export function linesOfVideo(present: unknown): ContentLines {
  const { pages } = readVideo(structuredClone(present));
  const [first] = pages;
  const scenes = pages.map((scene): ContentLine => ({ text: lineOf(scene, first), of: scene.id }));
  return { title: String(Object(present).title ?? ''), lines: [...scenes, ...colours.tell(first ? coloursOf(first) : '')] };
}

function lineOf(scene: DesignPage, first: DesignPage | undefined): string {
  const texts = textsOf(scene).map(({ text }) => marked(text));
  const ground = ownGround(scene, first);
  return [...texts, ...(scene.vo?.text ? [say + marked(scene.vo.text)] : []), ...(ground ? [`ground: ${ground}`] : [])].join(' | ');
}

/** Nothing for a scene on one of the colours that the whole video has. */
function ownGround(scene: DesignPage, first: DesignPage | undefined): string {
  const { ground } = lookOfScene(scene);
  return first && Object.values(lookOfScene(first)).includes(ground) ? '' : ground;
}

/** The video with these lines. What they do not speak of stays as its people have made it. */
export function changeVideo({ title, lines }: ContentLines, present: unknown): Record<string, unknown> {
  const { pages: before, ...video } = readVideo(structuredClone(present));
  const [first] = before;
  const grounds: Record<string, string> = {};
  const { said, others } = colours.read(lines);
  const pages = others.map(({ text, of }): DesignPage | DescribedScene => {
    const scene = before.find(({ id }) => id === of);
    if (!scene) return newScene(text);
    if (text === lineOf(scene, first)) return scene;
    const ground = colourIn(readScene(text, 'ground').wordsOf('ground'));
    if (ground && ground !== ownGround(scene, first)) grounds[scene.id] = ground;
    changeScene(scene, text);
    return scene;
  });
  const look = first && lookOfScene(first);
  const [ground = look?.ground, accent = look?.accent] = said?.match(/#[0-9a-f]{6}\b/gi) ?? [];
  const repaint = first && said && said !== coloursOf(first) && { repaint: { ground, accent } };
  return {
    generateddesign: JSON.stringify({ ...video, title, pages, ...(Object.keys(grounds).length > 0 && { grounds }), ...repaint }),
    modify: true,
  };
}

/** What begins with one of these names, and all else as texts. */
function readScene<Name extends string>(line: string, ...names: readonly Name[]) {
  const cells = cellsIn(line);
  const isNamed = (cell: string, name: string) => cell.startsWith(`${name}:`);
  const wordsOf = (name: Name) => {
    const cell = cells.find((each) => isNamed(each, name));
    return cell === undefined ? '' : unmarked(cell.slice(name.length + 1).trim());
  };
  return { wordsOf, texts: cells.filter((cell) => cell && !names.some((name) => isNamed(cell, name))).map(unmarked) };
}

function newScene(line: string): DescribedScene {
  const { wordsOf, texts } = readScene(line, 'say', 'layout', 'photo', 'ground');
  const [heading = '', ...lines] = texts;
  const layout = sceneLayouts.find((each) => each === wordsOf('layout')) ?? 'picture';
  return { layout, heading, lines, say: wordsOf('say'), photo: wordsOf('photo') };
}

/** Texts keep their places and looks, as far as there are any. */
function changeScene(scene: DesignPage, line: string): void {
  const { wordsOf, texts } = readScene(line, 'say', 'ground');
  const before = textsOf(scene);
  const gone = new Set(before.slice(texts.length));
  scene.els = scene.els.filter((element) => !gone.has(element as TextElement));
  let last: TextElement | undefined;
  for (const [index, text] of texts.entries()) {
    const known = before[index];
    if (known && marked(known.text) !== marked(text)) known.text = text;
    last = known ?? addText(scene, text, last);
  }
  const words = wordsOf('say');
  if (marked(words) !== marked(scene.vo?.text)) changeVoice(scene, words);
}

function changeVoice(scene: DesignPage, text: string): void {
  if (!text) {
    delete scene.vo;
    return;
  }
  scene.vo = { at: 0.3, ...scene.vo, text };
  scene.dur = Math.max(sceneDur(scene), secondsToSay(text));
}

/** The texts of a scene that say something: the largest first, and then as they are read. */
function textsOf({ els }: DesignPage): TextElement[] {
  const texts = els.filter(isChangeableText).filter(({ text }) => /[\p{L}\d]/u.test(text));
  const largest = Math.max(...texts.map(({ size }) => size));
  const heading = texts.find(({ size }) => size === largest);
  return [...(heading ? [heading] : []), ...texts.filter((text) => text !== heading).sort((one, other) => one.y - other.y)];
}
