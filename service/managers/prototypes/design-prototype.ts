/*
 * Has a model design a whole prototype in one answer and builds the page from it. The answer is
 * checked for what links need: titles that differ, words that stand on the screen, and targets
 * that exist. Each screen then becomes markup, in which pressable elements get the id of the
 * screen they open and empty picture places are filled from its wireframe. Screens, ids and
 * wireframes are matched by position, so their order has to stay.
 */
import { z } from 'zod';
import { name } from '#contract/ai/limits.ts';
import { screen as screenShape } from '#contract/ai/screen.ts';
import { DEVICES, type DeviceType } from '#contract/powerups/prototype.ts';
import { mainColorOf } from '../../ai/layouts/brand.ts';
import { readFrame } from '../../ai/layouts/frame-lines.ts';
import { contentOfScreen } from '../../ai/layouts/screen-html.ts';
import type { WindowAsking } from '../../ai/Requests.ts';
import type { WrittenArtifact } from '../artifacts/Artifacts.ts';
import { brandOf } from '../brand-kits/brand-of.ts';
import { type AskedFrame, askModel } from './asked.ts';
import { picturesIn, withPictures } from './frame-pictures.ts';
import { elementText, isPressable, type PrototypeScreen, withAttributes } from './markup.ts';
import { prototypePage } from './page.ts';

/**
 * Makes words comparable: "Sign  up | Now" becomes "sign up now". The check of the answer and the
 * linking both use it, so they judge words alike.
 */
const plain = (words: string) =>
  words
    .replaceAll(/[|\s]+/g, ' ')
    .trim()
    .toLowerCase();

const screens = z.array(screenShape.omit({ device: true }).extend({ links: z.array(z.object({ press: name, opens: name })) })).min(1);

/** A prototype as a model designs it: all screens, and what leads from one to another. `frames` is how many there have to be. */
const designed = (frames: number) =>
  z.object({ title: name, device: z.enum(['mobile', 'tablet', 'desktop']), screens }).superRefine(({ screens }, { addIssue }) => {
    const titles = screens.map(({ title }) => title);
    const twice = titles.find((title, index) => titles.indexOf(title) < index);
    if (twice) addIssue(`Two screens are called "${twice}".`);
    // Without wireframes `frames` is 0, and the number of screens is left to the model.
    if (frames > 0 && frames !== screens.length) addIssue(`There are ${frames} wireframes, and ${screens.length} screens.`);
    for (const { title, menu, sections, links } of screens) {
      const widgets = sections.flatMap(({ rows }) => rows.flat());
      const said = new Set([...menu, ...widgets.flatMap(({ text, items }) => [text, ...items])].map(plain));
      for (const { press, opens } of links) {
        if (!said.has(plain(press))) addIssue(`Nothing on the screen "${title}" says "${press}".`);
        if (!titles.includes(opens)) addIssue(`There is no screen "${opens}".`);
      }
    }
  });

/** Lets a model design a new prototype, from the user's words or from wireframes. */
export async function designPrototype(
  asking: WindowAsking,
  frames: readonly AskedFrame[],
  deviceOfFrames?: DeviceType,
): Promise<WrittenArtifact> {
  // A device that is handed in counts only together with wireframes, and then goes before the
  // model's choice.
  const wanted = frames.length > 0 ? deviceOfFrames : undefined;
  const wireframes = frames.map(({ title, outline, design }) => {
    const told = readFrame(design).lines.map(({ text }) => text);
    return `Wireframe "${title}":\n${outline ?? told.join('\n')}`;
  });
  const answer = await askModel(asking, designed(frames.length), {
    kind: 'prototype',
    caption: 'Designing the screens…',
    unsaid: 'A prototype of this',
    content: wireframes.join('\n\n'),
    more: [frames.length > 0 && fromWireframes, wanted && `The device is "${wanted}".`],
  });
  const { title } = answer;
  const device = wanted ?? answer.device;
  const ids = idsFor(answer.screens.map((screen) => screen.title));
  // For a title that is not found, the index is -1 and the result undefined, so no link is
  // written.
  const idOf = (opens: string | undefined) => ids[answer.screens.findIndex((screen) => screen.title === opens)];
  const all = answer.screens.map(({ links, ...screen }, index): PrototypeScreen => {
    // The content is laid out for mobile or desktop only, so a tablet gets the desktop one. The
    // page below is still given the real device.
    const html = contentOfScreen({ ...screen, device: device === 'mobile' ? 'mobile' : 'desktop' }, { brand: title });
    const linked = withAttributes(html, (element) => {
      if (!isPressable(element)) return '';
      const words = plain(elementText(element));
      const link = links.find(({ press }) => plain(press) === words);
      // An entry of the menu opens the screen of that name.
      const target = idOf(
        link?.opens ?? (element.name === 'a' ? answer.screens.find((each) => plain(each.title) === words)?.title : undefined),
      );
      return target ? `data-nav="${target}"` : '';
    });
    // Without wireframes there is nothing at this index and the list is empty. The ids come out of
    // design data, so only those that belong to an image of this project are kept.
    const pictures = picturesIn(frames[index]).filter(({ id }) => isInLibrary(asking, id));
    return { id: ids[index] ?? '', title: screen.title, html: withPictures(linked, pictures) };
  });
  const brand = brandOf(asking, 'screen');
  const look = brand && { accent: mainColorOf(brand), headingFont: brand.headingFont, bodyFont: brand.bodyFont };
  // Entries without a value are dropped, so the page is not handed an undefined colour or font.
  const page = prototypePage(title, device, Object.fromEntries(Object.entries(look ?? {}).filter(([, value]) => value)), all);
  const { w: width, h: height } = DEVICES[device];
  return { page, data: '', title, width, height, uses3d: false, isPrototype: true };
}

const fromWireframes =
  'The content is the wireframes of its screens. Answer a screen for each, in their order and with their titles, with all that stands there in its own words.';

const isInLibrary = ({ caller, projectId }: WindowAsking, picture: string): boolean =>
  caller.service.database.get('SELECT id FROM images WHERE projectid = ? AND id = ?', projectId, picture) !== undefined;

/** Unique, and fit for the name of a file. */
export function idsFor(titles: readonly string[], taken: readonly string[] = []): string[] {
  // `index` is held back because the exports also write the first screen as index.html.
  const known = new Set(['index', 'code', ...taken]);
  return titles.map((title) => {
    // "Café Menü" becomes "cafe-menu". A title that leaves no Latin letter or digit, such as one
    // in Cyrillic, becomes "screen".
    const plain =
      title
        .normalize('NFKD')
        .replaceAll(/\p{M}/gu, '')
        .toLowerCase()
        .replaceAll(/[^a-z0-9]+/g, '-')
        .replaceAll(/^-+|-+$/g, '')
        .slice(0, 40) || 'screen';
    let each = plain;
    // A second "Home" becomes "home-2", a third "home-3". The suffix follows the cut to 40
    // characters, so an id can be longer than that.
    for (let count = 2; known.has(each); count++) each = `${plain}-${count}`;
    known.add(each);
    return each;
  });
}
