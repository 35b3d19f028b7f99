import { video, videoColours } from '../../../contract/ai/video.ts';
import { isRecord } from '../../../contract/plain-data.ts';
import { type DesignPage, fillColor, hex6, luminanceOf } from '../../../contract/powerups/design.ts';
import { type DescribedScene, readVideo, sceneDur, secondsToSay, type VideoLook } from '../../../contract/powerups/video.ts';
import { type Brand, logoOn, pageColors } from '../brand.ts';
import { illustrationFor } from '../illustration-for.ts';
import { kind, type Line, type Lines } from '../kind.ts';
import { languageOf } from '../language.ts';
import { addText, isText, type Text } from '../page-texts.ts';

const colours = 'Colours: ';

/** A new video is described, and the window arranges it. In a present one each scene is a line, and all but its words stays untouched. */
export default kind({
  asked: ['QZ_VideoMaker_ID'],
  answers: video,
  // Shown two languages, a small model takes the other one, and closes with words of the one that it has read.
  examples(all, { words = '', data }) {
    const language = languageOf(String(data.userPrompt ?? words));
    const alike = all.filter((example) => languageOf(example.words) === language);
    return language && alike.length > 0 ? alike : all;
  },
  reply({ title, colours, music, opening, scenes, end }, { data, brand }) {
    // The name of something, and what it does.
    const [heading = title, ...more] = title.length > 30 ? title.split(': ') : [title];
    const seen = new Set([title]);
    // A small model that knows no end tells the same again.
    const isNew = ({ heading }: { heading: string }) => seen.size < seen.add(heading).size;
    const all: Described[] = [
      { ...opening, heading, layout: 'title', lines: more.length > 0 ? more : [opening.line] },
      ...scenes.filter(isNew),
      { ...end, layout: 'end', lines: [end.line] },
    ];
    const [background, accent] = videoColours[colours];
    const isHeard = data.enableSound !== false;
    const { w, h } = Object(data.page);
    const look = lookOf({ background, accent }, brand);
    return answer({ title, w, h, look, scenes: all.map(tidied), ...(isHeard && { music }) }, isHeard);
  },
  async finish({ generateddesign, ...reply }) {
    const made = JSON.parse(String(generateddesign));
    const scenes = made.scenes ?? made.pages;
    // The same again would say nothing new.
    const shown = new Set<string>(scenes.flatMap(({ els = [] }) => els.map(({ src }: { readonly src?: string }) => src)));
    for (const scene of scenes) {
      const { thing, heading } = scene;
      if (thing === undefined) continue;
      delete scene.thing;
      const src = (await illustrationFor(thing, shown)) ?? (await illustrationFor(heading, shown));
      if (src) scene.picture = { src, isDrawing: true };
      shown.add(src ?? '');
    }
    return { ...reply, generateddesign: JSON.stringify(made) };
  },
  changes: { as: 'lines', read, write },
});

/** `thing` is what an illustration is looked for by. */
type Described = DescribedScene & { readonly thing?: string };

/** In letters: more than that nobody reads while they listen, and the last line is a button. */
const mostRead = ({ layout }: Described) => (layout === 'end' ? 28 : 48);

/** "18%", "$1,200", and no time or date. */
const isFigure = (text: string) => /^[^\p{L}\d]{0,3}\d[\d.,\s]*[^\p{L}\d:]{0,2}$/u.test(text);

/** Without what a small model writes because there was room for it. */
function tidied(scene: Described): Described {
  const { layout, heading, lines, say, photo, thing } = scene;
  const most = mostRead(scene);
  const told = new Set([heading.toLowerCase()]);
  const read = lines.flatMap((line) => {
    const short = (line.length > most ? (/^.+?[.!?](?= )/.exec(line)?.[0] ?? '') : line).trim();
    const isKnown = [...told].some((each) => each.includes(short.toLowerCase()));
    told.add(short.toLowerCase());
    return isKnown || short.length > most ? [] : [short];
  });
  // A small model may name the number last.
  const figure = /\d/.test(heading) || read.length > 2 || layout === 'quote' ? undefined : read.find((line) => isFigure(line));
  if (figure) return { ...scene, layout: 'number', heading: figure, lines: [heading] };
  const isList = read.length > 1;
  const fits = { number: /\d/.test(heading), quote: / .* /.test(heading), title: true, end: true };
  const suits = layout !== 'points' && layout !== 'picture' && fits[layout];
  return { ...{ heading, lines: read, say, photo, thing }, layout: suits ? layout : isList ? 'points' : 'picture' };
}

const answer = (made: object, isHeard = true) => ({ generateddesign: JSON.stringify(made), ...(!isHeard && { isSilent: true }) });

function lookOf(written: { background: string; accent: string }, brand: Brand | undefined): VideoLook {
  const { background, accent } = brand ? pageColors(brand, written) : written;
  // It stands on the accent, at the end.
  const logo = brand && logoOn(brand, accent);
  return {
    ...{ ground: background, accent },
    ...(brand?.headingFont && { headingFont: brand.headingFont }),
    ...(brand?.bodyFont && { bodyFont: brand.bodyFont }),
    ...(logo && { logo: { src: logo.url, nw: logo.w || 300, nh: logo.h || 100 } }),
  };
}

const hasWords = ({ text }: Text) => /[\p{L}\d]/u.test(text);

/** The texts of a scene that say something: the largest first, and then as they are read. */
function textsOf({ els }: DesignPage): Text[] {
  const texts = els.filter(isText).filter(hasWords);
  const head = texts.reduce<Text | undefined>((best, next) => (next.size > (best?.size ?? 0) ? next : best), undefined);
  return [...(head ? [head] : []), ...texts.filter((text) => text !== head).sort((one, other) => one.y - other.y)];
}

/** "Cake / From 3 pm | Come and have a piece!": what one reads, and what the narrator says. */
const [between, beforeSaid] = [' / ', ' | '];

const lineOf = (page: DesignPage, index: number): string => {
  const read = textsOf(page).map(plain).join(between) || `Scene ${index + 1}`;
  return page.vo?.text ? read + beforeSaid + page.vo.text.replaceAll(/\s+/g, ' ') : read;
};

const plain = ({ text }: Text) =>
  text
    .replaceAll(/\*\*|==/g, '')
    .replaceAll(/\s+/g, ' ')
    .trim();

function read(present: unknown): Lines {
  const { pages } = readVideo(present);
  const title = isRecord(present) ? String(present.title ?? '') : '';
  const lines = pages.map((page, index): Line => ({ text: lineOf(page, index), of: page.id }));
  return { title, lines: [...lines, ...(pages[0] ? [{ text: colours + colourName(pages[0]), of: 'colours', plain: '' }] : [])] };
}

function write({ title, lines }: Lines, present: unknown, words = ''): Record<string, unknown> {
  const { pages: before, ...video } = readVideo(structuredClone(present));
  const old = new Map(before.map((page, index) => [page.id, lineOf(page, index)]));
  const headings = new Set([...old.values()].map((line) => headingIn(line)));
  const named = lines.findLast(({ text }) => text.startsWith(colours))?.text.slice(colours.length);
  const [first] = before;
  const repaint = first && named && coloursFor(named, first);
  const scenes = scenesMeant(lines, before, words);
  const swap = swapIn(scenes, old, words);
  const pages = scenes.flatMap(({ text: written, of }) => {
    const text = swap(written || (old.get(String(of)) ?? ''));
    const page = before.find(({ id }) => id === of);
    // What stands in another scene was meant for that one.
    if (page && ![...old.values()].includes(text)) changeScene(page, readLine(text));
    // A small model that is to write more may write the same again.
    return page ?? (headings.has(headingIn(text)) ? [] : newScene(readLine(text)));
  });
  return { ...answer({ ...video, title: swap(title), pages, ...(repaint && { repaint }) }), modify: true };
}

const headingIn = (line: string) => readLine(line).texts[0]?.toLowerCase();

/** Whoever says which scenes are to go means just these. */
const namesScenes = /\d|first|last|only|erste|letzte|nur |premi|derni|[úu]ltim/i;

/** The lines of the scenes, where a small model has meant them. */
function scenesMeant(lines: readonly Line[], before: readonly DesignPage[], words: string): Line[] {
  const isColours = ({ text, of }: Line) => of === 'colours' || text.startsWith(colours);
  const scenes = lines.filter((line) => !isColours(line));
  const placeOf = ({ of }: Line) => before.findIndex(({ id }) => id === of);
  // Behind the last scene stand the colours, which nobody takes away.
  if (scenes.length === lines.length && scenes.length === before.length && before.length > 1) scenes.pop();
  // Our last scenes come nearer.
  const closing = before.length > 1 && before.at(-1)?.trans?.fx === 'zoom' ? before.at(-1) : undefined;
  const gone = before.filter(({ id }) => !scenes.some(({ of }) => of === id));
  if (gone.length > 1 && !namesScenes.test(words)) {
    // A video that is only to be shorter still has an end, and more than half of its scenes.
    const wanted = [...(closing && gone.includes(closing) ? [closing] : []), ...gone.filter((page) => page !== closing)];
    const missing = Math.floor(before.length / 2) + 1 - (before.length - gone.length);
    for (const page of wanted.slice(0, Math.max(missing, wanted[0] === closing ? 1 : 0))) {
      const next = scenes.findIndex((line) => placeOf(line) > before.indexOf(page));
      scenes.splice(next < 0 ? scenes.length : next, 0, { text: '', of: page.id });
    }
  }
  // What is new comes before the end.
  const end = scenes.findIndex(({ of }) => closing && of === closing.id);
  if (end >= 0 && scenes.slice(end + 1).every(({ of }) => of === undefined)) scenes.push(...scenes.splice(end, 1));
  return scenes;
}

/** "30% instead of 20%": a small model finds one of the places where that stands. Answers what does the same to any text. */
function swapIn(scenes: readonly Line[], old: ReadonlyMap<string, string>, words: string): (text: string) => string {
  const figures = [...new Set(words.match(/\d(?:[\d.,:]*\d)?%?/g))];
  const alone = (figure: string) => new RegExp(`(?<![\\d.,:])${figure.replaceAll('.', '\\.')}(?!\\d)`, 'g');
  const times = (figure: string, text = '') => text.match(alone(figure))?.length ?? 0;
  for (const { text, of } of scenes) {
    const before = old.get(String(of));
    const from = figures.find((each) => times(each, text) < times(each, before));
    const to = figures.find((each) => times(each, text) > times(each, before));
    if (text && from && to) return (other) => other.replaceAll(alone(from), to);
  }
  return (text) => text;
}

const palettes = Object.entries(videoColours) as [string, readonly [ground: string, accent: string]][];
const brightness = ({ bg }: Pick<DesignPage, 'bg'>) => luminanceOf(fillColor(bg) ?? '#ffffff');

/** What the colours of a scene are most alike. */
function colourName({ bg }: DesignPage): string {
  const channels = (color: string) => [1, 3, 5].map((at) => Number.parseInt(hex6(color).slice(at, at + 2), 16) || 0);
  const own = channels(fillColor(bg) ?? '#ffffff');
  const distance = (color: string) => Math.hypot(...channels(color).map((value, index) => value - (own[index] ?? 0)));
  return palettes.reduce(
    (best, next) => (distance(next[1][0]) < distance(best[1][0]) ? next : best),
    palettes[0] as (typeof palettes)[0],
  )[0];
}

/** Those whose name has most in common with what a model says anew, and of these the ones that are about as bright as before. */
function coloursFor(name: string, page: DesignPage): Pick<VideoLook, 'ground' | 'accent'> | undefined {
  const present = colourName(page);
  const wanted = (name.toLowerCase().match(/\p{L}{3,}/gu) ?? []).filter((word) => !present.includes(word));
  const shared = ([known]: (typeof palettes)[0]) => wanted.filter((word) => known.includes(word)).length;
  const rank = (each: (typeof palettes)[0]) => shared(each) * 2 - Math.abs(luminanceOf(each[1][0]) - brightness(page));
  const [best] = palettes.filter(shared).sort((one, other) => rank(other) - rank(one));
  return best && { ground: best[1][0], accent: best[1][1] };
}

interface SceneWords {
  readonly texts: readonly string[];
  /** Nothing where the line does not tell. */
  readonly say: string | undefined;
}

function readLine(line: string): SceneWords {
  const [read = '', ...said] = line.split(beforeSaid);
  const texts = read.split(between).map((text) => text.trim());
  // A small model that wants more of something says it again.
  return { texts: texts.filter(Boolean), say: said.length > 0 ? [...new Set(said)].join(' ').trim() : undefined };
}

function newScene({ texts: [first = '', ...texts], say: told }: SceneWords): Described {
  // Whole sentences are meant to be heard.
  const say = (told ?? texts.findLast((text) => /\s.*[.!?]$/.test(text)) ?? '').replaceAll(between, '. ');
  const [heading = '', ...more] = first.length > 48 ? first.split(/\s*: /) : [first];
  const lines = [...more, ...texts.filter((text) => text !== say)];
  return tidied({ layout: isFigure(heading) ? 'number' : 'picture', heading, lines, say, thing: heading });
}

/** Texts keep their places and looks, as far as there are any. */
function changeScene(page: DesignPage, { texts, say }: SceneWords): void {
  const before = textsOf(page);
  const gone = new Set(before.slice(texts.length));
  page.els = page.els.filter((element) => !gone.has(element as Text));
  let last: Text | undefined;
  for (const [index, text] of texts.entries()) {
    const known = before[index];
    if (known && plain(known) !== text) known.text = text;
    last = known ?? addText(page, text, last);
  }
  if (say === undefined || say === page.vo?.text) return;
  if (!say) delete page.vo;
  else {
    page.vo = { at: 0.3, ...page.vo, text: say };
    page.dur = Math.max(sceneDur(page), secondsToSay(say));
  }
}
