/*
 * Puts two LongList widgets on show, one of cards and one of plain rows, with 5,000 entries each
 * inside boxes of fixed height. Both are built once when the module loads, and the template only
 * places their elements. They share one array of indexes, from which an entry derives its name
 * and, for a card, its picture.
 */
import { html, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { card } from '#common/widgets/card.ts';
import { LongList } from '#common/widgets/lists/long-list.ts';
import { openMenu } from '#common/widgets/menu.ts';

export const title = 'Cards and long lists';

/**
 * Nothing keeps the controller, so this signal never aborts and both lists stay alive as long as
 * the page.
 */
const lifetime = new AbortController().signal;
const more = ({ currentTarget }: Event) =>
  openMenu(currentTarget as HTMLElement, [{ label: 'Rename' }, { label: 'Move to trash', danger: true }]);
const tools = html`<button class="qz-tool is-small" aria-label="Options" @click=${more}>${icon('dots')}</button>`;
const notes = ['yellow', 'pink', 'blue', 'green', 'violet'];

/**
 * Draws two to five notes, 34 units apart. Index 3 gives 2 + 3 = 5 notes, the last at x = 24 + 4 *
 * 34 = 160, and the colours start at green because (0 + 3) % 5 = 3.
 */
const picture = (index: number) =>
  html`<svg viewBox="0 0 208 130" aria-hidden="true" data-theme="light">
    ${notes.slice(0, 2 + (index % 4)).map((_, at) => html`<svg x=${24 + at * 34} y="34" width="28" height="28"><rect width="28" height="28" rx="1" fill="var(--qz-note-${notes[(at + index) % 5]})" /></svg>`)}
  </svg>`;

const projects = new LongList<number>(
  {
    label: 'Projects',
    cards: true,
    item: (index) =>
      card({ name: `Project ${index + 1}`, detail: 'Edited 12m ago', icon: 'sticker-2', picture: picture(index), tools }, () => {}),
  },
  lifetime,
);
projects.items = Array.from({ length: 5000 }, (_, index) => index);

const people = new LongList<number>(
  {
    label: 'Members',
    item: (index) => html`<button class="qz-row">${icon('user')}<span class="qz-clip">Member ${index + 1}</span></button>`,
  },
  lifetime,
);
people.items = projects.items;

export const template = (): TemplateResult => html`<section style="grid-column: 1 / -1">
    <h2 class="qz-heading">5,000 cards</h2>
    <div class="qz-scroll" style="height: 520px; padding: 2px">${projects.element}</div>
  </section>
  <section>
    <h2 class="qz-heading">5,000 rows</h2>
    <div class="qz-scroll qz-on-bench" style="height: 200px">${people.element}</div>
  </section>`;
