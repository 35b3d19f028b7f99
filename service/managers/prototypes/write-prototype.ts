import { randomUUID } from 'node:crypto';
import type { ModelMessage } from 'ai';
import { z } from 'zod';
import { name, sentence } from '#contract/ai/limits.ts';
import { nothingToChange } from '#contract/ai/nothing-to-change.ts';
import type { RequestData } from '#contract/ai/requests.ts';
import { type ScreenAnswer, screen as screenShape } from '#contract/ai/screen.ts';
import { htmlEncode } from '#contract/markup.ts';
import { contrast, inkOn, mixHex } from '#contract/powerups/design.ts';
import { DEVICES, type DeviceType } from '#contract/powerups/prototype.ts';
import { id } from '#contract/shapes.ts';
import { tokensIn } from '../../ai/assistant/Memory.ts';
import { mainColorOf } from '../../ai/brand.ts';
import { codeIn } from '../../ai/coding/write-code.ts';
import { readFrame } from '../../ai/frame-lines.ts';
import { withContent } from '../../ai/Model.ts';
import { needsProject, tooLong, unusable } from '../../ai/problems.ts';
import type { Asking, Writing } from '../../ai/Requests.ts';
import { colorsOf, contentOfScreen } from '../../ai/screen-html.ts';
import { instructionsOf } from '../../ai/writers.ts';
import { inTime } from '../../base/in-time.ts';
import { Refusal } from '../../Refusal.ts';
import { drawEach, drawSlot, mostPictures, requirePictures, withoutLoss } from '../ai/illustrating.ts';
import { Artifacts, type ArtifactVersion, type WrittenArtifact } from '../artifacts/Artifacts.ts';
import { leastRoom, pause } from '../artifacts/write-artifact.ts';
import { brandOf } from '../brand-kits/brand-of.ts';
import { picturesIn, withPictures } from './frame-pictures.ts';
import {
  find,
  isPressable,
  replace,
  type Screen,
  screensIn,
  withAttributes,
  withNumbers,
  withoutNumbers,
  withScreen,
  wordsIn,
  wordsOfScreens,
} from './markup.ts';
import { pageOf, screenOf } from './page.ts';

const frame = z.object({
  title: z.string().catch(''),
  width: z.number().catch(0),
  design: z.unknown().optional(),
  /** What stands on it, line by line. */
  outline: z.string().optional(),
  wireframe: z.unknown().optional(),
});

const request = z.object({
  cid: id.optional(),
  modify: z.boolean().catch(false),
  deviceType: z.enum(['mobile', 'tablet', 'desktop']).optional().catch(undefined),
  frames: z.array(frame).max(100).default([]),
  prototypePath: z.string().catch(''),
  prototypeToken: z.string().catch(''),
  /** What the change is about: an element by its number, or a screen by its id. */
  scopeQzid: z.string().catch(''),
  scopeScreen: z.string().catch(''),
  addScreen: z.boolean().catch(false),
  scopeElementHtml: z.string().catch(''),
  enableImages: z.boolean().catch(false),
});

type Wanted = z.output<typeof request>;

/** Has a prototype made, or one of its elements or screens changed. Answers the fields of its component, or refuses with a code. */
export async function writePrototype(asking: Writing): Promise<Record<string, unknown>> {
  const { data: wanted, success } = request.safeParse({ ...asking.data, ...Object(asking.data.modifyData) });
  if (!success) throw new Refusal('missing-ids');
  if (asking.desk) throw new Refusal(needsProject);
  const { caller, projectId } = asking;
  const artifacts = caller.service.use(Artifacts);
  const { cid = randomUUID() } = wanted;
  if (wanted.enableImages) requirePictures(asking);
  const answer = await artifacts.change(cid, async () => {
    const before = wanted.modify ? presentOf(asking, wanted, cid) : undefined;
    if (wanted.modify && !before) throw new Refusal('missing-ids');
    const written: Written = before ? await change(asking, wanted, before) : await make(asking, wanted);
    const { problem, ...version } = wanted.enableImages ? await withoutLoss(illustrate, asking, written) : written;
    asking.signal.throwIfAborted();
    caller.project(projectId, 'Editor');
    const fields = fieldsOf(artifacts.add(projectId, cid, version, before), before);
    return { ...fields, ...(!before && deviceFields(version)), ...(problem && { problem }) };
  });
  if (!answer) throw new Refusal('busy');
  return answer;
}

/** What stands on the screens of the prototype that a request names; nothing where there is none. */
export function readPrototypeWords({ data, ...asking }: Writing): string | undefined {
  const { data: named } = request.safeParse(Object(data.modifyData));
  if (asking.desk || !named?.cid) return undefined;
  const found = presentOf(asking, named, named.cid);
  return found && `Title: ${found.title}\n${wordsOfScreens(found.page)}`;
}

function presentOf({ caller, projectId }: Pick<Asking, 'caller' | 'projectId'>, { prototypePath, prototypeToken }: Wanted, cid: string) {
  const version = Number(/\/(\d+)$/.exec(prototypePath)?.[1]) || 0;
  const known = { artifactRev: version, artifactDataRev: 0, artifactToken: prototypeToken };
  return caller.service.use(Artifacts).present(projectId, cid, known);
}

/** What the component stores of it. A title that has not changed is left out: the user may have written another one. */
export function fieldsOf({ cid, token, rev, page, title }: ArtifactVersion, before?: WrittenArtifact): Record<string, unknown> {
  return {
    cid,
    prototypeCid: cid,
    prototypePath: `prototype/${cid}/${rev}`,
    prototypeVersion: String(rev),
    prototypeEntry: 'index.html',
    prototypeToken: token,
    prototypeMode: before ? 'modify' : 'create',
    prototypeScreens: screensIn(page).map(fileOf),
    ...(title !== before?.title && { prototypeTitle: title }),
  };
}

/** The page that opens with this screen. */
export const fileOf = ({ id }: Pick<Screen, 'id'>): string => `${id}.html`;

function deviceFields({ width }: WrittenArtifact): Record<string, unknown> {
  const type = (Object.keys(DEVICES) as DeviceType[]).find((each) => DEVICES[each].w === width) ?? 'mobile';
  const { w, h, label } = DEVICES[type];
  return { deviceType: type, deviceWidth: w, deviceHeight: h, deviceLabel: label };
}

const planned = z.object({ title: z.string().min(1).max(40), shows: sentence });
const plan = z.object({ title: name, device: z.enum(['mobile', 'tablet', 'desktop']), screens: z.array(planned).min(1).max(8) });
type Planned = z.output<typeof planned> & { readonly content?: string };

const wordsOf = ({ userPrompt, prompt, instructions }: RequestData) => [instructions, userPrompt ?? prompt].filter(Boolean).join('\n\n');

async function fill<Answer>({ model, data, signal }: Asking, shape: z.ZodType<Answer>, kind: string, words: string, content = '') {
  const asked = { ...(await instructionsOf(kind)), words, content, signal, ...(data.modeltype && { model: data.modeltype }) };
  return (await model.fill(shape, asked)).answer;
}

async function make(asking: Asking, wanted: Wanted): Promise<WrittenArtifact> {
  const { frames } = wanted;
  const words = wordsOf(asking.data);
  tell(asking, 'Planning the screens…', 0);
  const { title, device, screens: all } = frames.length > 0 ? planOf(frames, wanted.deviceType) : await planFor(asking, words);
  const titles = all.map((screen) => screen.title);
  const brand = brandOf(asking, 'screen');
  const ids = idsFor(titles);
  const screens: Screen[] = [];
  for (const [index, screen] of all.entries()) {
    tell(asking, `Drawing “${screen.title}”…`, (index + 0.5) / (all.length + 1));
    const described = await describe(asking, screen, { title, device, titles, words: frames.length > 0 ? words : '' });
    // An entry that leads nowhere would be one too many.
    const menu = frames.length > 0 || described.menu.length === 0 ? described.menu : titles.slice(0, 7);
    const html = contentOfScreen({ ...described, title: screen.title, menu }, { brand: title });
    const pictures = picturesIn(frames[index]).filter(({ id }) => isInLibrary(asking, id));
    screens.push({ id: ids[index] ?? '', title: screen.title, html: withPictures(html, pictures) });
  }
  const linked = [];
  for (const [index, screen] of screens.entries()) {
    tell(asking, 'Linking the screens…', (all.length + index / all.length) / (all.length + 1));
    const html = await link(asking, screen, screens);
    // A form without its button would end the way.
    linked.push({ ...screen, html: frames.length > 0 ? html : withWayOn(html, screens[(index + 1) % screens.length]) });
  }
  const look = brand && { accent: mainColorOf(brand), headingFont: brand.headingFont, bodyFont: brand.bodyFont };
  const page = pageOf(title, device, Object.fromEntries(Object.entries(look ?? {}).filter(([, value]) => value)), linked);
  const { w: width, h: height } = DEVICES[device];
  return { page, data: '', title, width, height, uses3d: false, isPrototype: true };
}

const isInLibrary = ({ caller, projectId }: Asking, picture: string): boolean =>
  caller.service.database.get('SELECT id FROM images WHERE projectid = ? AND id = ?', projectId, picture) !== undefined;

async function planFor(asking: Asking, words: string): Promise<z.output<typeof plan>> {
  const answer = await fill(asking, plan, 'prototype', words, asking.data.content);
  const titles = new Set<string>();
  const isNew = ({ title }: Planned) => !titles.has(title.toLowerCase()) && titles.add(title.toLowerCase());
  const [, named = ''] = /\b(phone|mobile|tablet|desktop|web ?(?:site|page|app)|laptop)\b/i.exec(words) ?? [];
  const device = /tablet/i.test(named) ? 'tablet' : /phone|mobile/i.test(named) ? 'mobile' : named ? 'desktop' : answer.device;
  return { ...answer, device, screens: answer.screens.filter(isNew) };
}

/** The frames say which screens there are. */
function planOf(
  frames: Wanted['frames'],
  device: DeviceType = 'mobile',
): Pick<z.output<typeof plan>, 'title' | 'device'> & { screens: Planned[] } {
  const screens = frames.map(({ title, outline, design }, index) => ({
    title: title.slice(0, 40) || `Screen ${index + 1}`,
    shows: '',
    content: (
      outline ??
      readFrame(design)
        .lines.map(({ text }) => text)
        .join('\n')
    ).slice(0, 6000),
  }));
  return { title: screens[0]?.title ?? 'Prototype', device, screens };
}

interface Application {
  readonly title: string;
  readonly device: DeviceType;
  readonly titles: readonly string[];
  /** What the user asks for all screens. */
  readonly words: string;
}

async function describe(asking: Asking, { title, shows, content }: Planned, { device, ...all }: Application): Promise<ScreenAnswer> {
  const about = content
    ? 'All that stands on this wireframe, in its order and with its own words'
    : `${shows}, in the application "${all.title}"`;
  const words = [`The screen "${title}" for a ${device === 'mobile' ? 'phone' : 'desktop'}: ${about}.`, all.words]
    .filter(Boolean)
    .join('\n');
  return { ...(await fill(asking, screenShape, 'screen', words, content)), device: device === 'mobile' ? 'mobile' : 'desktop' };
}

/** Unique, and fit for the name of a file. */
export function idsFor(titles: readonly string[], taken: readonly string[] = []): string[] {
  const known = new Set(['index', 'code', ...taken]);
  return titles.map((title) => {
    const plain =
      title
        .normalize('NFKD')
        .replaceAll(/\p{M}/gu, '')
        .toLowerCase()
        .replaceAll(/[^a-z0-9]+/g, '-')
        .replaceAll(/^-+|-+$/g, '')
        .slice(0, 40) || 'screen';
    let each = plain;
    for (let count = 2; known.has(each); count++) each = `${plain}-${count}`;
    known.add(each);
    return each;
  });
}

const sameWords = (one: string, other: string) => one.trim().toLowerCase() === other.trim().toLowerCase();

/** Lets what one can press on a screen lead to the others. What is named like a screen opens it; the model says the rest. */
async function link(asking: Asking, screen: Screen, all: readonly Screen[]): Promise<string> {
  const others = all.filter(({ id }) => id !== screen.id);
  if (others.length === 0) return screen.html;
  /** Whether each is an entry of the menu: only there the screen leads to itself. */
  const presses = new Map<string, boolean>();
  withAttributes(screen.html, (element) => {
    const words = wordsIn(element);
    if (isPressable(element) && element.attribs['data-nav'] === undefined && words && words.length <= 60)
      presses.set(words, element.name === 'a');
    return '';
  });
  const named = new Map(
    [...presses].flatMap(([words, isEntry]) =>
      (isEntry ? all : others).filter(({ title }) => sameWords(title, words)).map(({ id }) => [words, id] as const),
    ),
  );
  const open = [...presses.keys()].filter((words) => !named.has(words)).slice(0, 12);
  if (open.length > 0) {
    const titles = others.map(({ title }) => title);
    const shape = z.object({ links: z.array(z.object({ press: z.enum(open), opens: z.enum(titles) })).max(6) });
    const question = `Which of them opens one of these screens: ${titles.join(', ')}?`;
    const { links } = await fill(asking, shape, 'prototype-links', question, `Screen: ${screen.title}\nOne can press: ${open.join(', ')}`);
    for (const { press, opens } of links) {
      const target = others.find(({ title }) => title === opens);
      if (target && !named.has(press)) named.set(press, target.id);
    }
  }
  // Nobody gets stuck.
  const leads = [...named.values()].some((target) => target !== screen.id);
  const next = all[(all.findIndex(({ id }) => id === screen.id) + 1) % all.length];
  const [last] = open.filter((words) => !named.has(words)).slice(-1);
  if (!leads && last && next) named.set(last, next.id);
  return withAttributes(screen.html, (element) => {
    const target = isPressable(element) && element.attribs['data-nav'] === undefined && named.get(wordsIn(element));
    return target ? `data-nav="${target}"` : '';
  });
}

/** The menu is no answer to a form. */
function withWayOn(html: string, next: Screen | undefined): string {
  const main = html.slice(html.indexOf('<main'));
  if (!next || main.includes('data-nav=')) return html;
  const label = main.includes('class="field"') ? 'Continue' : htmlEncode(next.title);
  return html.replace(/<\/section><\/main>$/, `<div class="row"><button data-nav="${next.id}">${label}</button></div></section></main>`);
}

const tell = (asking: Writing, caption: string, share: number): void => asking.tellProgress?.(0, { caption, share });

/** `problem` says what it lacks. */
type Written = WrittenArtifact & { readonly problem?: string };

async function change(asking: Asking, wanted: Wanted, before: ArtifactVersion): Promise<Written> {
  const { page: old } = before;
  const words = wordsOf(asking.data);
  if (wanted.addScreen) return { ...before, page: await addFrom(asking, wanted, before, words) };
  const scope = wanted.scopeQzid ? { number: wanted.scopeQzid } : wanted.scopeScreen ? { screen: wanted.scopeScreen } : undefined;
  if (scope) return { ...before, page: await rewrite(asking, old, scope, words) };
  const { page, left } = await changeAll(asking, before, words);
  return { ...before, page, ...(left && { problem: `The AI has not done this: “${left}”.` }) };
}

/** A new screen, which the element opens that the user has picked. */
async function addFrom(asking: Asking, wanted: Wanted, before: ArtifactVersion, words: string): Promise<string> {
  const from = wanted.scopeQzid ? find(before.page, { number: wanted.scopeQzid }) : undefined;
  const press = withoutTags(from?.html ?? wanted.scopeElementHtml).slice(0, 60);
  const shows = words || `What one expects after a press on "${press}"`;
  const title = (press && press.length <= 30 ? press : words.slice(0, 30)) || 'New screen';
  const { page, id } = await add(asking, before, before.page, { title, shows });
  if (!wanted.scopeQzid) return page;
  return withAttributes(withoutNav(page, wanted.scopeQzid), ({ attribs }) =>
    attribs['data-qzid'] === wanted.scopeQzid ? `data-nav="${id}"` : '',
  );
}

const withoutTags = (html: string) =>
  html
    .replaceAll(/<[^<>]*>/g, ' ')
    .replaceAll(/\s+/g, ' ')
    .trim();

function withoutNav(page: string, number: string): string {
  const found = find(page, { number });
  if (!found) return page;
  const tag = /^<[^>]*>/.exec(found.html)?.[0] ?? '';
  return page.slice(0, found.start) + tag.replace(/ data-nav="[^"]*"/, '') + page.slice(found.start + tag.length);
}

async function add(
  asking: Asking,
  { title, width }: WrittenArtifact,
  page: string,
  planned: Planned,
): Promise<{ page: string; id: string }> {
  const known = screensIn(page);
  const [id = ''] = idsFor(
    [planned.title],
    known.map((screen) => screen.id),
  );
  const device = width === DEVICES.mobile.w ? 'mobile' : 'desktop';
  tell(asking, `Drawing “${planned.title}”…`, 0.3);
  const described = await describe(asking, planned, { title, device, titles: [], words: '' });
  // The menu is that of the others.
  const [menu = ''] = inTime(() => known.map(({ html }) => /<nav\b[\s\S]*?<\/nav>/.exec(html)?.[0]).filter(Boolean));
  const html = withoutNumbers(menu).replaceAll(/ class="is-here"/g, '') + contentOfScreen({ ...described, title: planned.title, menu: [] });
  const screen = { id, title: planned.title, html };
  tell(asking, 'Linking the screens…', 0.8);
  const linked = await link(asking, screen, [...known, screen]);
  return { page: withScreen(page, screenOf({ ...screen, html: linked })), id };
}

const paint = z.object({ accent: z.string().regex(/^#[0-9a-f]{6}$/), ground: z.string().regex(/^#[0-9a-f]{6}$/) });

/** A small model answers "dark" with two dark colours, and no button could be seen. */
export function visibleOn(ground: string, color: string): string {
  if (contrast(ground, color) >= 1.5) return color;
  const steps = [0.3, 0.4, 0.5, 0.6, 0.7, 0.8, 0.9].map((share) => mixHex(color, inkOn(ground), share));
  return steps.find((each) => contrast(ground, each) >= 4) ?? inkOn(ground);
}

const rest = z.object({ rest: z.string().max(300) });

/** What was not done stands beside the page. */
interface ChangedPage {
  readonly page: string;
  readonly left?: string;
}

/** A wish may be about the colours and about something else: each is done for itself. */
async function changeAll(asking: Asking, before: ArtifactVersion, words: string): Promise<ChangedPage> {
  const { page, isLook } = await changeOnce(asking, before, words);
  const { rest: more } = isLook ? await fill(asking, rest, 'prototype-rest', words) : { rest: '' };
  // A small model may say the whole wish again where it was only about colours.
  if (!more.trim() || more.length > 0.9 * words.length) return { page };
  try {
    return { page: (await changeOnce(asking, { ...before, page }, more, false)).page };
  } catch (error) {
    if (!(error instanceof Refusal)) throw error;
    return { page, left: more };
  }
}

/** The model says first which screens a wish is about. */
async function changeOnce(
  asking: Asking,
  before: ArtifactVersion,
  words: string,
  mayPaint = true,
): Promise<{ page: string; isLook: boolean }> {
  const screens = screensIn(before.page);
  const titles = [...new Set(screens.map(({ title }) => title))];
  if (titles.length === 0) throw new Refusal(unusable);
  tell(asking, 'Reading the screens…', 0);
  const shape = z.object({ colors: z.boolean(), change: z.array(z.enum(titles)).max(8), add: z.array(planned).max(3) });
  const { colors, change, add: added } = await fill(asking, shape, 'prototype-change', words, titles.join(', '));
  const isLook = colors && mayPaint;
  let { page } = before;
  if (isLook) {
    const { accent, ground } = await fill(asking, paint, 'prototype-colors', words);
    page = page.replace(/:root \{[^}]*\}/, () => colorsOf(visibleOn(ground, accent), ground));
  }
  // Who wants a new screen has the others stay, whatever a small model says of them.
  const meant = isLook || added.length > 0 ? [] : screens.filter(({ title }) => change.includes(title));
  for (const { id: screen } of meant) page = await rewrite(asking, page, { screen }, words);
  for (const each of isLook ? [] : added) {
    const made = await add(asking, before, page, each);
    // The menus lead there, and its own says so.
    const { start = 0, end = 0 } = find(made.page, { screen: made.id }) ?? {};
    const entry = (at: number) =>
      `<a${at > start && at < end ? ' class="is-here"' : ''} data-nav="${made.id}">${htmlEncode(each.title)}</a>`;
    page = withNumbers(made.page.replaceAll('</nav>', (nav, at: number) => entry(at) + nav));
  }
  if (page === before.page) throw new Refusal(nothingToChange);
  return { page, isLook };
}

/** Has one part of the page written anew. */
async function rewrite(asking: Asking, page: string, scope: Parameters<typeof find>[1], words: string): Promise<string> {
  const { model, data, signal } = asking;
  const found = find(page, scope);
  if (!found) throw new Refusal('This part of the prototype is not there any more.');
  const { instructions, examples } = await instructionsOf('prototype-element');
  const titles = screensIn(page);
  const where = titles.length > 1 ? `\n\nThe screens are: ${titles.map(({ id, title }) => `${id} (${title})`).join(', ')}.` : '';
  const ask = (content: string, wish: string): ModelMessage => ({ role: 'user', content: withContent({ content, words: wish }) });
  const earlier = examples.flatMap(({ content = '', words: wish, answer }): ModelMessage[] => [
    ask(content, wish),
    { role: 'assistant', content: String(answer) },
  ]);
  const history = [...earlier, ask(withoutNumbers(found.html), words)];
  const asked = { model: data.modeltype, signal };
  const needed =
    history.reduce((sum, { content }) => sum + tokensIn(String(content)), tokensIn(instructions)) + tokensIn(found.html) + leastRoom;
  if (needed > (await model.context(asked))) throw new Refusal(tooLong);
  let text = '';
  let told = 0;
  for await (const said of model.talk({ ...asked, instructions: instructions + where, history })) {
    if (said.type !== 'text') continue;
    text += said.text;
    if (performance.now() - told < pause) continue;
    told = performance.now();
    asking.tellProgress?.(text.length, { caption: 'Changing your prototype…', share: Math.min(0.95, text.length / found.html.length) });
  }
  const written = codeIn(text);
  const changed = /<\w/.test(written) ? replace(page, found, written) : page;
  if (changed === page) throw new Refusal(unusable);
  return changed;
}

/** Draws what the first empty pictures say they show. */
async function illustrate(asking: Writing, written: Written): Promise<Written> {
  const slots: { id: string; shows: string }[] = [];
  withAttributes(written.page, ({ name: tag, attribs: { src, alt, 'data-qzid': id } }) => {
    if (tag === 'img' && !src && id && slots.length < mostPictures) slots.push({ id, shows: alt || 'A friendly photo' });
    return '';
  });
  if (slots.length === 0) return written;
  const draw: typeof drawSlot = (each, slot) => {
    tell(each, 'Drawing the pictures…', slots.findIndex(({ id }) => id === slot.id) / slots.length);
    return drawSlot(each, slot);
  };
  const { drawn, problem } = await drawEach(asking, slots, '', mostPictures, draw);
  const pictures = new Map(drawn.map(({ id, imageID }) => [id, imageID]));
  const page = withAttributes(written.page, ({ attribs }) => {
    const picture = pictures.get(attribs['data-qzid'] ?? '');
    return picture ? `src="qzlib:${picture}"` : '';
  });
  return { ...problem, ...written, page };
}
