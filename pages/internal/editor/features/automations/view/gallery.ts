import { html, nothing, type TemplateResult } from 'lit';
import { ref } from 'lit/directives/ref.js';
import { icon } from '#common/icons.ts';
import { dropDown, toolButton } from '#common/widgets/controls.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { confirm } from '#common/widgets/questions.ts';
import { appOf, contentTypeOf } from '#contract/automations/catalogue.ts';
import type { Template } from '#contract/automations/templates.ts';
import { whenPhrase } from '#contract/automations/wordings.ts';
import { appPicture } from '#subjects/connected-apps/app-picture.ts';
import type { QZ_AutomationsController as Controller } from '../QZ_AutomationsController.ts';
import { joined, moment, sourcePicture } from './texts.ts';

/** How far above the end of the cards the next page is asked for, in pixels. */
const reach = 300;

export function galleryView(controller: Controller): TemplateResult {
  const { gallery } = controller;
  const { cards, page, loading, failure, isWhole } = gallery;
  const isEmpty = !loading && page?.total === 0;
  const waiting =
    loading === 'more' || (loading && cards.length === 0) ? Array.from({ length: 3 }, () => html`<i class="is-card"></i>`) : nothing;
  if (failure)
    return html`${rail(controller)}<p class="qz-message is-danger" role="alert">${failure}<button class="qz-btn" @click=${() => gallery.load()}>Try again</button></p>`;
  return html`${rail(controller)}
    <div class="automations-cards ${loading === 'new' && cards.length > 0 ? 'is-old' : ''}">${cards.map((card) => templateCard(controller, card))}${waiting}</div>
    ${isEmpty ? nothingThere(controller) : isWhole && !loading ? html`<p class="qz-quiet automations-end">That is all ${page?.total}.</p>` : nothing}
    <i ${ref((marker) => marker && followEnd(controller, marker))}></i>`;
}

/** Goes on as the marker comes near, and at once where a short page leaves it in sight. */
function followEnd({ gallery }: Controller, marker: Element): void {
  requestAnimationFrame(() => {
    const scroll = marker.closest('.automations-scroll');
    if (!scroll) return;
    const check = () => {
      const bottom = Math.min(scroll.getBoundingClientRect().bottom, innerHeight || 800);
      if (marker.isConnected && marker.getBoundingClientRect().top < bottom + reach) void gallery.load(true);
    };
    (scroll as HTMLElement).onscroll = check;
    check();
  });
}

function rail(controller: Controller): TemplateResult {
  const { gallery } = controller;
  const { page, tab, category, app } = gallery;
  if (!page || (tab === 'team' && page.counts.team === 0)) return html``;
  const set = (name: 'category' | 'app') => (value: string) => {
    gallery[name] = value === 'all' ? '' : value;
    controller.redraw();
  };
  const named = (all: string, entries: readonly { readonly id: string; readonly label: string; readonly n: number }[]) =>
    Object.fromEntries([['all', all], ...entries.map(({ id, label, n }) => [id, `${label} (${n})`])]);
  const categories = page.cats.map(({ id, n }) => ({ id, n, label: id }));
  if (category && !page.cats.some(({ id }) => id === category)) categories.push({ id: category, n: 0, label: category });
  return html`<div class="qz-line automations-rail">
    <label class="qz-line">${tab === 'team' ? 'Show' : 'Category'}${dropDown('Category', { value: category || 'all', write: set('category') }, named('All', categories))}</label>
    ${page.apps.length > 0 ? html`<span class="qz-line">Works with${appMenu(page.apps, app, set('app'))}</span>` : nothing}
  </div>`;
}

/** A long one can be searched. */
const mostUnsearched = 8;

function appMenu(
  apps: readonly { readonly id: string; readonly name: string; readonly n: number }[],
  chosen: string,
  write: (app: string) => void,
): TemplateResult {
  const name = apps.find(({ id }) => id === chosen)?.name ?? 'Any app';
  const open = ({ currentTarget }: Event) =>
    openMenu(
      currentTarget as HTMLElement,
      [
        { label: 'Any app', isForAll: true, checked: !chosen, run: () => write('all') },
        ...apps.map(({ id, name: label, n }) => ({
          label,
          shortcut: String(n),
          picture: appPicture(id),
          checked: id === chosen,
          run: () => write(id),
        })),
      ],
      apps.length > mostUnsearched ? { search: 'Search apps', none: 'No apps match' } : {},
    );
  return html`<button class="qz-btn" aria-label="Works with: ${name}" aria-haspopup="menu" @click=${open}>
    ${chosen ? appPicture(chosen) : nothing}${name}${icon('chevron-down')}
  </button>`;
}

function nothingThere(controller: Controller): TemplateResult {
  const { gallery } = controller;
  const { category, app, query, tab } = gallery;
  const clear = () => {
    Object.assign(gallery, { category: '', app: '', query: '' });
    controller.redraw();
  };
  if (category || app || query)
    return emptyState('No template is like that', {
      icon: 'search',
      actions: html`<button class="qz-btn" @click=${clear}>Clear filters</button>`,
    });
  if (tab !== 'team') return emptyState('No templates yet', { icon: 'template', text: 'There are no templates now.' });
  return emptyState('No templates yet', {
    icon: 'template',
    text: 'What somebody in your team saves as a template stands here, for all of you.',
    actions: html`<ol class="automations-steps">
      <li>Open one of your automations</li>
      <li>Click ${icon('dots')} at the top right</li>
      <li>Choose <b>Save as template</b></li>
    </ol>`,
  });
}

export function templateCard(controller: Controller, template: Template): TemplateResult {
  const { catalogue } = controller;
  const { id, name, description, make, when, sourceApp, then, scope, mine, by, savedAt } = template;
  const type = contentTypeOf(catalogue, { make })?.label ?? '';
  const missing = [sourceApp, then?.app].map((app) => appOf(catalogue, app)).find((app) => app?.connected === false);
  const use = missing ? `Connect ${missing.name}` : 'Use';
  const begin = () => {
    controller.useTemplate(template);
    if (missing) controller.building.connect(missing, false);
  };
  const drop = async () => {
    const isSure = await confirm('Delete it for your team?', { action: 'Delete', refusal: 'Keep', danger: true });
    if (isSure) await controller.deleteTemplate(id);
  };
  return html`<article class="automations-card">
    <p class="automations-apps">${sourcePicture(template, catalogue)}${icon('arrow-right')}<span class="qz-quiet qz-grow">${type}</span>${then ? [icon('arrow-right'), appPicture(then.app)] : nothing}${mine && scope === 'team' ? toolButton('Delete template', 'trash', drop) : nothing}</p>
    <h3 class="qz-name">${name || make.title || type}</h3>
    <p class="automations-when">${icon(when.kind === 'schedule' ? 'clock' : 'bolt')}${whenPhrase(when, catalogue)}</p>
    ${description ? html`<p class="qz-quiet">${description}</p>` : nothing}
    <footer class="qz-line"><button class="qz-btn" aria-label="${missing ? `${use} for` : use} ${name}" title=${missing ? use : nothing} @click=${begin}>${missing ? appPicture(missing.id) : nothing}${use}</button>${scope === 'team' ? html`<small class="qz-quiet">${joined(by, savedAt && moment(savedAt))}</small>` : nothing}</footer>
  </article>`;
}
