/*
 * Shows tabs, a sortable list, progress, avatars and an empty state. The tabs and the list change
 * while in use, so they are drawn by a render of their own into a holder element that lives as
 * long as the module. Their handlers change the module's state and draw the holder again, without
 * the caller's help. The rest is a static template around that holder.
 */
import { html, render, type TemplateResult } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { icon } from '#common/icons.ts';
import { avatar, avatars } from '#common/widgets/avatar.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import { sortable } from '#common/widgets/lists/sortable.ts';
import { busyLine, progressBar, skeleton } from '#common/widgets/progress.ts';
import { tabs } from '#common/widgets/tabs.ts';

export const title = 'Tabs, lists, progress';

/**
 * The name doubles as the id, so two people of the same name could not be told apart by it.
 */
const people = ['Ines Okafor', 'Mara Olsen', 'Jonas Lind', 'Priya Anand', 'Tom Keller', 'Émile'].map((name) => ({ name, id: name }));
/**
 * The encoding is needed because a bare # in the fill colour would start the fragment of the URL
 * and cut the picture short.
 */
const picture = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg"><rect width="99" height="99" fill="#e8b04b"/></svg>')}`;
const pages = ['Cart', 'Sign up', 'Payment', 'Receipt'];
const tabNames = { members: 'Members', activity: 'Activity', settings: 'Settings' };
/**
 * Kept outside draw, so the chosen tab is still known at the next drawing.
 */
let tab: keyof typeof tabNames = 'members';

/**
 * With display set to contents the holder makes no box of its own, and its children take part in
 * the layout of the section.
 */
const holder = document.createElement('div');
holder.style.display = 'contents';

function draw(): void {
  const reorder = (from: number, to: number) => {
    // The inner splice removes the page first, so the target index counts in the shortened list.
    // Moving 0 to 2 takes out Cart, leaves Sign up, Payment, Receipt, and ends as Sign up,
    // Payment, Cart, Receipt.
    pages.splice(to, 0, ...pages.splice(from, 1));
    draw();
  };
  const chooseTab = (name: typeof tab) => {
    tab = name;
    draw();
  };
  // Rendering into the same holder each time lets lit update what is there. The list is keyed by
  // page name, so rows move along with their pages; the names must therefore be unique.
  render(
    html`${tabs('Space', { value: tab, write: chooseTab }, tabNames, html`<p class="qz-quiet" style="padding: 12px 10px">${tabNames[tab]}</p>`)}
      <h2 class="qz-heading">Sortable</h2>
      <div class="qz-list qz-on-bench" ${sortable(reorder)}>
        ${repeat(
          pages,
          (page) => page,
          (page) =>
            html`<button class="qz-row"><span class="qz-grip">${icon('grip-vertical')}</span><span class="qz-clip">${page}</span></button>`,
        )}
      </div>`,
    holder,
  );
}

export const template = (): TemplateResult => {
  // Fills the holder before it is placed, so the tabs are there from the first drawing and show
  // the current state.
  draw();
  return html`<section>
      <h2 class="qz-heading">Tabs</h2>
      ${holder}
    </section>
    <section>
      <h2 class="qz-heading">Progress</h2>
      ${progressBar('Upload', 0.64)} ${progressBar('Import')} ${busyLine('Exporting page 3 of 12')}
      <h2 class="qz-heading">Loading</h2>
      ${skeleton()}
      <h2 class="qz-heading">People</h2>
      <div class="qz-line">${people.map((person) => avatar(person))}${avatar({ name: 'With a picture', id: 'p', picture })}</div>
      <div class="qz-line">${avatar({ name: 'Ines Okafor', id: 'Ines Okafor' }, 'large')}${avatars(people, 3)}</div>
    </section>
    <section>
      <h2 class="qz-heading">Nothing yet</h2>
      ${emptyState('Start the first project here', {
        text: 'A whiteboard to collect thoughts, or a wireframe to draw screens. Everyone in this space can open it.',
        actions: html`<button class="qz-btn is-main is-large">${icon('sticker-2')}New whiteboard</button
          ><button class="qz-btn is-large">${icon('layout')}New wireframe</button>`,
      })}
    </section>`;
};
