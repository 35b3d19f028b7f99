/*
 * Draws the card of waiting clips from the rows and options of the box controller. On the
 * dashboard a clip can only be removed, and a list of boards leads on; on other pages it can also
 * be ticked, given a target and a look, and imported from the foot. The templates keep no state of
 * their own: their handlers write to the row or the box, or call a method. A handler that assigns
 * a property itself must call `box.redraw()` afterwards, or the card goes on showing the old
 * value.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { formatAgo } from '#common/records/dates.ts';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { rows } from '#common/templates.ts';
import { checkBox, choice, dropDown } from '#common/widgets/controls.ts';
import { projectIconOf } from '../project-icon.ts';
import { countLabel } from './launcher.ts';
import type { ClipRow, QZ_ClipBoxController } from './QZ_ClipBoxController.ts';
import { clipKindNames } from './targets.ts';

const looks = { plain: 'Outline', hifi: 'As it looks' } as const;

/** The clips, what each becomes, and the way onto the board. */
export function clipsCard(box: QZ_ClipBoxController): TemplateResult {
  const { options } = box;
  return html`<header class="clips-head"><b>${countLabel(box.rows.length)}</b><span class="qz-quiet">from your browser</span></header>
    <ul class="clips-list qz-scroll" aria-label="Clips">${rows(box.rows, (row) => entry(box, row))}</ul>
    ${options.page === 'dashboard' ? boards(box) : foot(box)}`;
}

function entry(box: QZ_ClipBoxController, row: ClipRow): TemplateResult {
  const { clip, targets, target } = row;
  const label = clip.label || clip.host || 'Clip';
  // An empty host is filtered out, so that it leaves no stray dot: a page without one shows just
  // “Page” and its age.
  const about = [clipKindNames[clip.kind] ?? 'Clip', clip.host, formatAgo(new Date(clip.createdAt))].filter(Boolean).join(' · ');
  const tick = ({ currentTarget }: Event) => {
    row.isTicked = (currentTarget as HTMLInputElement).checked;
    box.redraw();
  };
  // An editor page can import. A row without targets still shows there, with its checkbox
  // disabled, so that the user can remove it.
  const isEditor = box.options.page !== 'dashboard';
  const face = html`<span class="clips-picture">${clip.thumb ? html`<img src=${clip.thumb} alt="" />` : icon('world', 'large')}</span>
    <span class="clips-words"><b class="qz-clip">${label}</b><small class="qz-clip">${about}</small>
      ${clip.prompt ? html`<small class="clips-prompt">“${clip.prompt}”</small>` : nothing}</span>`;
  return html`<li class="clips-entry">
    ${
      isEditor
        ? html`<label class="qz-check clips-face"><input type="checkbox" aria-label=${`Import ${label}`} ?disabled=${targets.length === 0} .checked=${row.isTicked} @change=${tick} />${face}</label>`
        : html`<div class="clips-face">${face}</div>`
    }
    <button class="qz-tool is-small" aria-label=${`Remove ${label}`} @click=${() => box.remove(row)}>${icon('x')}</button>
    ${isEditor && targets.length > 0 ? html`<div class="clips-target">${becomes(box, row, target)}</div>` : nothing}
  </li>`;
}

function becomes(box: QZ_ClipBoxController, row: ClipRow, target: string): unknown {
  const { targets } = box.options;
  // Labels by target key, for the drop-down. With a single target there is nothing to choose, and
  // its label stands as plain text.
  const labels = Object.fromEntries(row.targets.map((key) => [key, targets[key]?.label ?? '']));
  const write = (next: string) => {
    row.target = next;
    box.redraw();
  };
  // The box works out the look and changes it, while `choice` deals in the keys of `looks`:
  // picking “hifi” calls `chooseLook(row, true)`.
  const look = { value: box.looksHifi(row) ? 'hifi' : 'plain', write: (next: string) => box.chooseLook(row, next === 'hifi') } as const;
  return html`${row.targets.length > 1 ? dropDown('Becomes', { value: target, write }, labels) : html`<span class="qz-quiet">${labels[target]}</span>`}
    ${box.hasLooks(row) ? choice('Look', look, looks) : nothing}`;
}

function foot(box: QZ_ClipBoxController): TemplateResult {
  // `name` is both the property on the box and what `offers` is asked about, so a new option needs
  // the same name in both places.
  const option = (name: 'images' | 'sketchy', label: string) => {
    const write = (value: boolean) => {
      box[name] = value;
      box.redraw();
    };
    return box.offers(name) ? checkBox(label, { value: box[name], write }) : nothing;
  };
  return html`<footer class="clips-foot">
    ${option('images', 'With the pictures of the pages')}${option('sketchy', 'Hand-drawn')}
    <button class="qz-btn is-main" ?disabled=${box.busy || box.selectedRows.length === 0} @click=${() => box.importSelected()}>${box.importLabel}</button>
  </footer>`;
}

function boards({ options }: QZ_ClipBoxController): TemplateResult {
  // A page that passes no `boards` is treated like one with an empty list, and gets the hint
  // below.
  const list = options.boards?.() ?? [];
  const item = (board: QZ_Project) => {
    return html`<li><button class="qz-entry" @click=${() => options.openBoard?.(board)}>
      ${icon(projectIconOf(board))}<span><b>${board.title || 'Untitled'}</b><small>${board.drawingType === 'mindcove' ? 'Board' : 'Wireframe'}</small></span>
    </button></li>`;
  };
  if (list.length === 0) return html`<p class="qz-quiet clips-foot">Open a board to bring them there.</p>`;
  return html`<div class="clips-foot"><h3 class="qz-heading">Take them to</h3><ul class="clips-boards">${list.map(item)}</ul></div>`;
}
