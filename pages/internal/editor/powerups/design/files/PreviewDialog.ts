import './files.css';
import { html, render, type TemplateResult } from 'lit';
import { unsafeHTML } from 'lit/directives/unsafe-html.js';
import { icon } from '#common/icons.ts';
import { avatar } from '#common/widgets/avatar.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { clamp } from '#contract/clamp.ts';
import type { DesignPage, SizePreset } from '#contract/powerups/design.ts';
import { render as renderPage } from '../drawing/page.ts';
import { pageTurner } from '../page-turner.ts';

/** How wide posts are shown, in pixels. */
const postWidth = 470;

interface Size {
  readonly width: number;
  readonly height: number;
}

/** How much smaller something has to be to fit; it is never enlarged. Nothing while one of the two has no size. */
export function scaleInto(preview: Size, space: Size): number | undefined {
  if ([preview.width, preview.height, space.width, space.height].some((length) => !(length > 0))) return undefined;
  return Math.min(1, space.width / preview.width, space.height / preview.height);
}

/** The height of a preview, which stays within limits however high the window is. */
export const previewHeight = (windowHeight: number): number => clamp(windowHeight - 160, 400, 660);

interface Shown {
  readonly page: DesignPage;
  readonly format: SizePreset | undefined;
}

interface Told {
  readonly title: string;
  /** The name of whoever would post it. */
  readonly name: string;
}

interface Given extends Told {
  readonly pages: readonly Shown[];
  /** The index of the page that it begins with. */
  readonly shown: number;
}

/** Shows a design as others will see it: a post among others, anything else as a sheet. */
export async function openDesignPreview(given: Given): Promise<void> {
  const stage = Object.assign(document.createElement('div'), { className: 'design-file-preview' });
  // The pages to turn to stand below it.
  const foot = given.pages.length > 1 ? 60 : 0;
  stage.style.height = `${previewHeight(innerHeight - foot)}px`;
  const wrapper = stage.appendChild(document.createElement('div'));
  const preview = wrapper.appendChild(document.createElement('div'));
  let { shown } = given;
  const draw = () => {
    const { page, format } = given.pages[shown] as Shown;
    render(format?.group === 'Posts' && format.key !== 'story' ? post(page, given) : sheet(page, given), preview);
  };
  draw();
  const fit = () => {
    const size = { width: preview.offsetWidth, height: preview.offsetHeight };
    const scale = scaleInto(size, { width: stage.clientWidth, height: stage.clientHeight });
    if (scale === undefined) return;
    preview.style.scale = scale === 1 ? '' : String(scale);
    Object.assign(wrapper.style, { width: `${size.width * scale}px`, height: `${size.height * scale}px` });
  };
  const observer = new ResizeObserver(fit);
  observer.observe(stage);
  observer.observe(preview);
  const turner = (dialog: Dialog<void>) =>
    pageTurner(shown, given.pages.length, (index) => {
      shown = index;
      draw();
      fit();
      dialog.redraw();
    });
  await openDialog({ title: 'Preview', width: 720, body: () => stage, ...(given.pages.length > 1 && { footer: turner }) });
  observer.disconnect();
}

const picture = (page: DesignPage, title: string, width = page.w): TemplateResult =>
  html`<div role="img" aria-label=${title}>${unsafeHTML(renderPage(page, { scale: width / page.w, fontLinks: false, prefix: 'preview' }))}</div>`;

const sheet = (page: DesignPage, { title }: Told) => html`<div class="design-sheet">${picture(page, title)}</div>`;

const post = (page: DesignPage, { title, name }: Told) => html`<article class="design-post">
  <header>${avatar({ name, id: name })}<div><b>${name}</b><br /><span class="qz-quiet">Just now</span></div></header>
  ${picture(page, title, postWidth)}
  <footer aria-hidden="true">${icon('heart')}${icon('message-circle')}${icon('send')}</footer>
</article>`;
