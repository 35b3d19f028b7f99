/*
 * Supplies one page of the gallery: fixed samples of buttons, rows, messages, a table, colours and
 * type sizes, built from the shared `qz-` classes. The gallery finds the module by its file name,
 * puts `title` in the header and renders what `template` returns. The lists hold parts of CSS
 * custom property names, and the template makes one sample from each entry. The gallery test opens
 * the same page in both themes, so a sample added here is also checked for contrast and for
 * controls without a name.
 */
import { html } from 'lit';
import { icon } from '#common/icons.ts';

/**
 * Shown only as the page's heading; the link in the side list comes from the file name.
 */
export const title = 'Buttons, rows, small parts';

/**
 * The position picks the colour: "JL" at index 0 gets `--qz-peer-1` and "EV" at index 7 gets
 * `--qz-peer-8`. A ninth entry would need a `--qz-peer-9` in the styles.
 */
const peers = ['JL', 'MO', 'PA', 'TK', 'RB', 'SN', 'IO', 'EV'];
/**
 * An entry is both the visible label and the end of a property name, so "accent-tint" shows
 * `--qz-accent-tint` and must match the styles exactly.
 */
const surfaces = ['bench', 'sheet', 'canvas', 'board', 'overlay', 'field', 'raised', 'ink', 'accent', 'accent-tint'];
/**
 * These fill in `--qz-note-…` and are drawn without text, so the contrast check does not measure
 * them.
 */
const notes = ['yellow', 'orange', 'pink', 'violet', 'blue', 'green', 'grey'];

/**
 * Takes no `refill`, as nothing here changes after the first rendering. Buttons that hold only an
 * icon need their `aria-label`, or the gallery test reports them as nameless. The sample rows link
 * to `#buttons`, this section's own address, so a click does not lead away.
 */
export const template = () => html`
  <section>
    <h2 class="qz-heading">Buttons</h2>
    <div class="qz-line">
      <button class="qz-btn is-main">Main action</button><button class="qz-btn">Other action</button
      ><button class="qz-btn is-plain">Plain</button><button class="qz-btn" disabled>Disabled</button>
    </div>
    <div class="qz-line">
      <button class="qz-btn is-main is-large">Create</button><button class="qz-btn is-large">Cancel</button
      ><button class="qz-btn is-danger is-large">Delete</button>
    </div>
    <div class="qz-line">
      <button class="qz-tool" aria-label="Move">${icon('pointer')}</button>
      <button class="qz-tool" aria-pressed="true" aria-label="Frame">${icon('frame')}</button>
      <button class="qz-tool" aria-label="Draw">${icon('pencil')}</button>
      <button class="qz-tool" disabled aria-label="Redo">${icon('arrow-forward-up')}</button>
      <i class="qz-split"></i>
      <button class="qz-tool" aria-label="Draw">${icon('pencil', 'large')}</button>
      <button class="qz-tool" aria-label="Point">${icon('pointer-filled', 'large')}</button>
    </div>
    <h2 class="qz-heading">Small parts</h2>
    <div class="qz-line">
      <span class="qz-tag">Editor</span><span class="qz-tag">${icon('lock')}Private</span><span class="qz-key">Ctrl+K</span>
    </div>
    <div class="qz-line">
      ${peers.map((name, index) => html`<span class="qz-avatar" style="--peer: var(--qz-peer-${index + 1})">${name}</span>`)}
    </div>
  </section>
  <section>
    <h2 class="qz-heading">Rows</h2>
    <div class="qz-list qz-on-bench">
      <a class="qz-row" href="#buttons">${icon('layout')}<span class="qz-clip">Cart</span></a>
      <a class="qz-row" href="#buttons" aria-current="page">${icon('layout')}<span class="qz-clip">Sign up</span></a>
      <a class="qz-row is-hovered" href="#buttons">${icon('layout')}<span class="qz-clip">Payment</span><span class="qz-count">5</span></a>
      <a class="qz-row" href="#buttons">${icon('layout')}<span class="qz-clip">Receipt</span>${icon('lock')}</a>
    </div>
    <h2 class="qz-heading">Messages</h2>
    <div class="qz-message is-info">${icon('info-circle')}<span>Another user is editing this page.</span></div>
    <div class="qz-message is-success">${icon('circle-check')}<span>Public link is live.</span></div>
    <div class="qz-message is-warning">${icon('alert-triangle')}<span>You are offline. Changes stay on this machine.</span></div>
    <div class="qz-message is-danger">${icon('alert-circle')}<span>The board could not be moved.</span></div>
  </section>
  <section>
    <h2 class="qz-heading">Table</h2>
    <table class="qz-table">
      <tr><th>Page</th><th>Status</th><th class="is-number">Comments</th></tr>
      <tr><td>Cart</td><td>Approved</td><td class="is-number">2</td></tr>
      <tr aria-selected="true"><td>Sign up</td><td>In review</td><td class="is-number">14</td></tr>
      <tr><td>Payment</td><td>In progress</td><td class="is-number">5</td></tr>
    </table>
    <h2 class="qz-heading">Surfaces</h2>
    <div class="qz-colours">
      ${surfaces.map((name) => html`<span><i class="qz-swatch" style="--color: var(--qz-${name})"></i>${name}</span>`)}
    </div>
    <h2 class="qz-heading">Note colours</h2>
    <div class="qz-line">${notes.map((name) => html`<i class="qz-note-pick" style="--color: var(--qz-note-${name})"></i>`)}</div>
  </section>
  <section>
    <h2 class="qz-heading">Type</h2>
    <p style="font: var(--qz-text-28); font-weight: 600; letter-spacing: -0.02em">Board title 28</p>
    <p class="qz-title">Page title 20</p>
    <p style="font: var(--qz-text-15); font-weight: 600">Dialog title 15</p>
    <p style="font: var(--qz-text-13)">Pages and dialogs 13</p>
    <p>Panels, bars and menus 12</p>
    <p class="qz-quiet" style="font: var(--qz-text-11)">Meta data 11</p>
  </section>
`;
