/*
 * Turns one model answer into a new version of a stored prototype, working on the text of its
 * page. It checks that the picked part is still there, then shows the model the title, the colours
 * and the numbered markup of the screens. The answer names elements by these numbers, and
 * `changed` applies it in a fixed order: colours, new screens, rewritten elements, removals,
 * links. That runs once on trial while the answer is checked, and once for the result.
 */
import { z } from 'zod';
import { name } from '#contract/ai/limits.ts';
import { nothingToChange } from '#contract/ai/nothing-to-change.ts';
import { screenColors } from '../../ai/layouts/screen-html.ts';
import { WrongForm } from '../../ai/lines/lines.ts';
import type { WindowAsking } from '../../ai/Requests.ts';
import { Refusal } from '../../Refusal.ts';
import type { StoredArtifact } from '../artifacts/Artifacts.ts';
import { askModel } from './asked.ts';
import { idsFor } from './design-prototype.ts';
import { findElement, replace, screensIn, withAttributes, withoutAttribute, withScreen } from './markup.ts';
import { screenMarkup } from './page.ts';

const color = z.string().regex(/^#[0-9a-fA-F]{6}$/);
const element = z.int().min(1);
const changes = z.object({
  /** The title, if the prototype gets another one. */
  title: name.nullish(),
  colours: z.object({ accent: color, ground: color }).nullable(),
  write: z.array(z.object({ element, html: name })),
  remove: z.array(element),
  screens: z.array(z.object({ title: name, html: name, opensFrom: z.array(element) })),
  refuse: z.string().nullable(),
});
type Changes = z.output<typeof changes>;

/** What the user has picked: an element by its number, or a screen by its id. */
export interface PickedPart {
  readonly number?: string;
  readonly screen?: string;
  /** A press on it is to open a new screen. */
  readonly opensNew: boolean;
}

/** One answer names the elements that change, and that happens as it stands. */
export async function changePrototype(
  asking: WindowAsking,
  before: StoredArtifact,
  { number, screen, opensNew }: PickedPart,
): Promise<StoredArtifact & { readonly problem?: string }> {
  const { page } = before;
  // The model knows elements by number, so for a screen picked by its id the first number in its
  // markup is taken.
  const picked = number ?? (screen && /data-qzid="(\d+)"/.exec(findElement(page, { screen })?.html ?? '')?.[1]);
  if ((number || screen) && !findElement(page, { number: picked || '' }))
    throw new Refusal('This part of the prototype is not there any more.');
  // A trial run whose result is dropped: an answer that names a missing element or leaves no
  // screen becomes an issue of the shape. Errors of other kinds are thrown on.
  const shape = changes.superRefine((given, { addIssue }) => {
    try {
      changed(page, given);
    } catch (error) {
      if (!(error instanceof WrongForm)) throw error;
      addIssue(error.message);
    }
  });
  const [, colours = ''] = /:root (\{[^{}]*\})/.exec(page) ?? [];
  const answer = await askModel(asking, shape, {
    kind: 'prototype-change',
    caption: 'Changing your prototype…',
    unsaid: 'What one expects to find there',
    content: `Title: ${before.title}\nColours: ${colours}\n\n${screensIn(page)
      .map(({ html }) => html)
      .join('\n')}`,
    more: [
      picked && !opensNew && `The user has picked the element ${picked}: the wish is about that alone.`,
      opensNew && `The user wants a new screen${picked ? `, which a press on the element ${picked} opens` : ''}.`,
    ],
  });
  const after = changed(page, answer);
  const title = answer.title ?? before.title;
  // The texts are compared, so steps that leave the page as it was count as no change. Where
  // something did change, a refusal goes along as `problem`.
  if (after === page && title === before.title) throw new Refusal(answer.refuse || nothingToChange);
  return { ...before, page: after, title, ...(answer.refuse && { problem: answer.refuse }) };
}

function changed(before: string, { colours, write, remove, screens }: Changes): string {
  let page = colours ? before.replace(/:root \{[^{}]*\}/, () => screenColors(colours.accent, colours.ground)) : before;
  // Searches the page as it is now, since earlier steps shift positions and may take an element
  // away with its parent.
  const elementOf = (number: number) => {
    const found = findElement(page, { number: `${number}` });
    if (!found) throw new WrongForm(`There is no element ${number}, or it went with another one.`);
    return found;
  };
  const ids = idsFor(
    screens.map(({ title }) => title),
    screensIn(page).map(({ id }) => id),
  );
  // New screens come first: what is written may lead to them.
  for (const [index, { title, html }] of screens.entries()) {
    const id = ids[index] ?? '';
    // The screen goes in empty and is then filled through `replace`, which keeps its id and
    // number. The wrapping div matters because `replace` takes a single root: of a heading
    // followed by a paragraph, only the heading would stay.
    page = withScreen(page, screenMarkup({ id, title, html: '' }));
    const found = findElement(page, { screen: id });
    if (found) page = replace(page, found, `<div class="screen">${html}</div>`);
  }
  for (const { element, html } of write) {
    const after = replace(page, elementOf(element), html);
    if (after === page) throw new WrongForm(`What is written for the element ${element} is no element, or the same as before.`);
    page = after;
  }
  for (const number of remove) {
    const { html, start, end } = elementOf(number);
    // If the removed element is itself a screen, the links to it go too, or they would lead
    // nowhere.
    const [, screen] = /^<[^>]*\bdata-screen="([^"]*)"/.exec(html) ?? [];
    page = page.slice(0, start) + page.slice(end);
    if (screen) page = page.replaceAll(` data-nav="${screen}"`, '');
  }
  for (const [index, { opensFrom }] of screens.entries())
    for (const number of opensFrom) {
      const { html, start, end } = elementOf(number);
      const [tag = ''] = /^<[^>]*>/.exec(html) ?? [];
      // Only the element's own tag loses its old link, while links of elements inside it stay. The
      // comparison by number then puts the new one on that same tag.
      const bare = withoutAttribute(tag, 'data-nav') + html.slice(tag.length);
      const linked = withAttributes(bare, ({ attribs }) => (attribs['data-qzid'] === `${number}` ? `data-nav="${ids[index]}"` : ''));
      page = page.slice(0, start) + linked + page.slice(end);
    }
  if (screensIn(page).length === 0) throw new WrongForm('A prototype needs a screen.');
  return page;
}
